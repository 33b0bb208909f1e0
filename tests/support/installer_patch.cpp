/*
 * Makes a zstd patch by compressing the target with the base as its prefix; unpacking it takes the
 * very same base.
 */
#include "support/installer_patch.hpp"
#include <zstd.h>
#include <memory>

namespace tarnivel::test {

std::string installer_patch(std::string_view base, std::string_view target) {
    std::unique_ptr<ZSTD_CCtx, std::size_t (*)(ZSTD_CCtx*)> encoder(ZSTD_createCCtx(), ZSTD_freeCCtx);
    ZSTD_CCtx_setParameter(encoder.get(), ZSTD_c_enableLongDistanceMatching, 1);
    // A window of 2^27 bytes, 128 MiB, bounds how far back matches can reach into the base.
    ZSTD_CCtx_setParameter(encoder.get(), ZSTD_c_windowLog, 27);
    // zstd only refers to the base and uses it for the next compression alone.
    ZSTD_CCtx_refPrefix(encoder.get(), base.data(), base.size());
    // Room for the worst case, cut to the real size afterwards.
    std::string patch(ZSTD_compressBound(target.size()), '\0');
    patch.resize(ZSTD_compress2(encoder.get(), patch.data(), patch.size(), target.data(), target.size()));
    return patch;
}

}
