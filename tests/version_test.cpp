/*
 * Checks that one feature bit picks the version record, and that both records agree in the other
 * fields compared.
 */
#include <gtest/gtest.h>

#include <cstring>

#include "core.h"
#include "vmkcore.h"
#include "vmkm.h"

namespace {

TEST(Version, TwoRecordsThatDifferInTheName) {
    const auto record = [](int32_t features) {
        Core core({.features = features});
        return vmkmGetLibVersion();
    };
    // The complement sets all other bits, so the plus hangs on this one alone.
    const vmkmVersionRecord *with = record(vmkFeatureSse42), *without = record(~vmkFeatureSse42);
    EXPECT_STREQ(with->libraryName, "vmkm SSE4.1/4.2 (z4)+");
    EXPECT_STREQ(without->libraryName, "vmkm SSE4.1/4.2 (z4)");
    // Compares addresses, not contents: the record outlives the Core it was asked under.
    EXPECT_EQ(record(vmkFeatureSse42), with);
    for (const vmkmVersionRecord* r : {with, without}) {
        EXPECT_EQ(r->major, 7);
        EXPECT_EQ(r->minor, 1);
        EXPECT_EQ(r->update, 1);
        EXPECT_EQ(r->revision, 37466);
        // Four bytes take in both zeros after "z4".
        EXPECT_EQ(std::memcmp(r->targetCode, "z4\0", 4), 0);
        EXPECT_STREQ(r->versionText, "7.1.1 (r37466)");
        EXPECT_STREQ(r->buildDate, "Sep 24 2012");
    }
}

}  // namespace
