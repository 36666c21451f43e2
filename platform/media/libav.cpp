#include "libav.h"

#include <dlfcn.h>

namespace win::av {

namespace {

// The versions whose headers the program was built with. A library's handle also finds what the library depends on.
constexpr const char* codecLibrary = "libavcodec.so." AV_STRINGIFY(LIBAVCODEC_VERSION_MAJOR);
constexpr const char* converterLibrary = "libswresample.so." AV_STRINGIFY(LIBSWRESAMPLE_VERSION_MAJOR);
constexpr const char* containerLibrary = "libavformat.so." AV_STRINGIFY(LIBAVFORMAT_VERSION_MAJOR);
constexpr const char* scalerLibrary = "libswscale.so." AV_STRINGIFY(LIBSWSCALE_VERSION_MAJOR);

template <class Function>
bool Find(const char* library, const char* name, Function& function) {
    void* handle = dlopen(library, RTLD_LAZY | RTLD_LOCAL);
    function = reinterpret_cast<Function>(handle ? dlsym(handle, name) : nullptr);
    return function != nullptr;
}

bool FindCodecFunctions() {
#define FIND(name) (Find(codecLibrary, #name, name) || Find(converterLibrary, #name, name))&&
    if (!(AV_CODEC_FUNCTIONS(FIND) true)) return false;
#undef FIND
    av_log_set_callback([](void*, int, const char*, va_list) {});
    // A size inside a damaged file is believed, and so much memory filled with zeros before a byte is read. The largest
    // picture has 64 million pixels, of 8 bytes at most.
    constexpr size_t largestBlock = 520 << 20;
    av_max_alloc(largestBlock);
    return true;
}

bool FindContainerFunctions() {
#define FIND(name) Find(containerLibrary, #name, name)&&
    return AV_CONTAINER_FUNCTIONS(FIND) true;
#undef FIND
}

bool FindScalerFunctions() {
#define FIND(name) Find(scalerLibrary, #name, name)&&
    return AV_SCALER_FUNCTIONS(FIND) true;
#undef FIND
}

}  // namespace

bool LoadCodecs() {
    static const bool loaded = FindCodecFunctions();
    return loaded;
}

bool LoadContainers() {
    static const bool loaded = LoadCodecs() && FindContainerFunctions();
    return loaded;
}

bool LoadScaler() {
    static const bool loaded = LoadCodecs() && FindScalerFunctions();
    return loaded;
}

Owned<AVCodecContext> MakeDecoder(AVCodecID id) {
    const AVCodec* decoder = LoadCodecs() ? avcodec_find_decoder(id) : nullptr;
    return Owned<AVCodecContext>(decoder ? avcodec_alloc_context3(decoder) : nullptr);
}

Owned<AVCodecContext> MakeDecoder(const AVStream& stream) {
    auto context = MakeDecoder(stream.codecpar->codec_id);
    if (!context || avcodec_parameters_to_context(context.get(), stream.codecpar) < 0) return nullptr;
    context->pkt_timebase = stream.time_base;
    return context;
}

}  // namespace win::av
