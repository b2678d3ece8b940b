#include "frame/entry.h"
#include "vmkcore.h"

namespace {

// A promise: programs compare it.
constexpr char versionText[] = "7.1.1 (r37466)", buildDate[] = "Sep 24 2012";

constexpr vmkmVersionRecord record(const char* libraryName) {
    return {7, 1, 1, 37466, {'z', '4', 0, 0}, libraryName, versionText, buildDate};
}
constexpr vmkmVersionRecord withFeature = record("vmkm SSE4.1/4.2 (z4)+"), withoutFeature = record("vmkm SSE4.1/4.2 (z4)");

const vmkmVersionRecord* version() { return ownGetFeature(vmkFeatureSse42) ? &withFeature : &withoutFeature; }

}  // namespace

VMKM_EXPORT(vmkmGetLibVersion, &version)
