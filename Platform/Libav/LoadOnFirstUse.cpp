// The libav functions that we call, each passing the call on to its library, which is loaded when it is first needed.
// They bring some two hundred other libraries along: linked in the usual way, that would add a tenth of a second and
// many megabytes to every start, also of wallpapers without a sound or a clip.
//
// A function that is missing here fails to link. Give it a line, with the number of its parameters.
#include <dlfcn.h>

#include <cstddef>
#include <stdexcept>
#include <string>
#include <tuple>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/pixdesc.h>
#include <libavutil/tx.h>
#include <libswresample/swresample.h>
}

namespace {

constexpr const char* kUtil = "libavutil.so." AV_STRINGIFY(LIBAVUTIL_VERSION_MAJOR);
constexpr const char* kCodec = "libavcodec.so." AV_STRINGIFY(LIBAVCODEC_VERSION_MAJOR);
constexpr const char* kFormat = "libavformat.so." AV_STRINGIFY(LIBAVFORMAT_VERSION_MAJOR);
constexpr const char* kResample = "libswresample.so." AV_STRINGIFY(LIBSWRESAMPLE_VERSION_MAJOR);

template <class Function>
Function Find(const char* library, const char* name) {
  void* const loaded = dlopen(library, RTLD_LAZY);
  void* const function = loaded ? dlsym(loaded, name) : nullptr;
  if (!function) throw std::runtime_error(std::string(library) + " is not installed");
  return reinterpret_cast<Function>(function);
}

// Their own log would reach the terminal.
void HushOnce() {
  [[maybe_unused]] static const bool hushed = [] {
    Find<void (*)(int)>(kUtil, "av_log_set_level")(AV_LOG_QUIET);
    return true;
  }();
}

template <class Function>
Function Load(const char* library, const char* name) {
  HushOnce();
  return Find<Function>(library, name);
}

template <class Function>
struct Signature;
template <class Answer, class... Parameters>
struct Signature<Answer (*)(Parameters...)> {
  using Result = Answer;
  template <std::size_t I>
  using Parameter = std::tuple_element_t<I, std::tuple<Parameters...>>;
};

}  // namespace

#define EACH_0(what, name)
#define EACH_1(what, name) what(name, 0)
#define EACH_2(what, name) EACH_1(what, name), what(name, 1)
#define EACH_3(what, name) EACH_2(what, name), what(name, 2)
#define EACH_4(what, name) EACH_3(what, name), what(name, 3)
#define EACH_5(what, name) EACH_4(what, name), what(name, 4)
#define EACH_6(what, name) EACH_5(what, name), what(name, 5)
#define EACH_7(what, name) EACH_6(what, name), what(name, 6)
#define EACH_8(what, name) EACH_7(what, name), what(name, 7)
#define EACH_9(what, name) EACH_8(what, name), what(name, 8)
#define PARAMETER(name, i) Signature<decltype(&name)>::Parameter<i> argument##i
#define ARGUMENT(name, i) argument##i
#define FORWARD(library, name, count)                                                 \
  extern "C" Signature<decltype(&name)>::Result name(EACH_##count(PARAMETER, name)) { \
    static const auto function = Load<decltype(&name)>(library, #name);               \
    return function(EACH_##count(ARGUMENT, name));                                    \
  }

FORWARD(kUtil, av_channel_layout_default, 2)
FORWARD(kUtil, av_frame_alloc, 0)
FORWARD(kUtil, av_frame_free, 1)
FORWARD(kUtil, av_frame_get_side_data, 2)
FORWARD(kUtil, av_frame_unref, 1)
FORWARD(kUtil, av_freep, 1)
FORWARD(kUtil, av_malloc, 1)
FORWARD(kUtil, av_mallocz, 1)
FORWARD(kUtil, av_pix_fmt_desc_get, 1)
FORWARD(kUtil, av_strdup, 1)
FORWARD(kUtil, av_tx_init, 7)
FORWARD(kUtil, av_tx_uninit, 1)

FORWARD(kCodec, av_new_packet, 2)
FORWARD(kCodec, av_packet_alloc, 0)
FORWARD(kCodec, av_packet_free, 1)
FORWARD(kCodec, av_packet_unref, 1)
FORWARD(kCodec, avcodec_alloc_context3, 1)
FORWARD(kCodec, avcodec_find_decoder, 1)
FORWARD(kCodec, avcodec_find_decoder_by_name, 1)
FORWARD(kCodec, avcodec_flush_buffers, 1)
FORWARD(kCodec, avcodec_free_context, 1)
FORWARD(kCodec, avcodec_open2, 3)
FORWARD(kCodec, avcodec_parameters_to_context, 2)
FORWARD(kCodec, avcodec_receive_frame, 2)
FORWARD(kCodec, avcodec_send_packet, 2)

FORWARD(kFormat, av_read_frame, 2)
FORWARD(kFormat, avformat_alloc_context, 0)
FORWARD(kFormat, avformat_close_input, 1)
FORWARD(kFormat, avformat_open_input, 4)
FORWARD(kFormat, avio_alloc_context, 7)
FORWARD(kFormat, avio_context_free, 1)

FORWARD(kResample, swr_alloc_set_opts2, 9)
FORWARD(kResample, swr_convert, 5)
FORWARD(kResample, swr_free, 1)
FORWARD(kResample, swr_get_delay, 2)
FORWARD(kResample, swr_get_out_samples, 2)
FORWARD(kResample, swr_init, 1)
FORWARD(kResample, swr_set_matrix, 3)
