// The core library itself, which core.cpp hides from the rest of the tests, and the hiding.
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <omp.h>

#include <algorithm>

#include "core.h"
#include "vmkcore.h"
#include "vmkm.h"

namespace {

template <class Function> Function* own(Function*, const char* name) {
    void* library = dlopen("libvmkcore.so.7.1", RTLD_NOW | RTLD_NOLOAD);
    return library ? reinterpret_cast<Function*>(dlsym(library, name)) : nullptr;
}
#define OWN(function) own(&function, #function)

TEST(CoreLibrary, NumberOfThreadsIsThatOfOpenMP) {
    const auto threads = OWN(ownGetNumThreads);
    ASSERT_TRUE(threads && threads != &ownGetNumThreads);
    const int before = omp_get_max_threads();
    omp_set_num_threads(1000);
    const int most = threads();  // fewer where the tests run in a container
    for (const int number : {1, 3, before}) {
        omp_set_num_threads(number);
        EXPECT_EQ(threads(), std::min(number, most));
    }
#pragma omp parallel num_threads(2)
    EXPECT_EQ(threads(), 1);  // no region inside another one
#pragma omp teams num_teams(1) thread_limit(1)
    EXPECT_EQ(threads(), 1);
}

TEST(CoreLibrary, KnowsTheProcessor) {
    const auto feature = OWN(ownGetFeature);
    const auto cache = OWN(vmkGetMaxCacheSizeB);
    ASSERT_TRUE(feature && cache);
    EXPECT_NE(feature(vmkFeatureSse42), 0);  // the tests run on nothing less
    EXPECT_EQ(feature(0x40000000), 0);
    int32_t first = -1, second = -1;
    EXPECT_EQ(cache(&first), 0);
    EXPECT_EQ(cache(&second), 0);
    EXPECT_GE(first, 0);
    EXPECT_EQ(first, second);
}

TEST(CoreLibrary, AProgramCanTakeItsPlace) {
    Core with({.features = vmkFeatureSse42});
    EXPECT_STREQ(vmkmGetLibVersion()->libraryName, "vmkm SSE4.1/4.2 (z4)+");
    EXPECT_EQ(with.featuresAsked, 1);
    Core without({.features = ~vmkFeatureSse42});
    EXPECT_STREQ(vmkmGetLibVersion()->libraryName, "vmkm SSE4.1/4.2 (z4)");
    EXPECT_EQ(without.featuresAsked, 1);
}

}  // namespace
