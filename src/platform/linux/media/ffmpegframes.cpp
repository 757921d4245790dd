#include "platform/linux/media/entrypoints.h"

#include <QDeadlineTimer>
#include <QFile>

#include <algorithm>
#include <cmath>
#include <mutex>
#include <type_traits>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/display.h>
#include <libswscale/swscale.h>
}

namespace {

struct Free {
    void operator()(AVFormatContext *format) const { avformat_close_input(&format); }
    void operator()(AVCodecContext *decoder) const { avcodec_free_context(&decoder); }
    void operator()(AVFrame *frame) const { av_frame_free(&frame); }
    void operator()(AVPacket *packet) const { av_packet_free(&packet); }
    void operator()(SwsContext *scaler) const { sws_freeContext(scaler); }
};

template <typename T>
using Owned = std::unique_ptr<T, Free>;

class FfmpegFrames : public platform::VideoFrames {
public:
    explicit FfmpegFrames(int timeoutMs)
        : timeoutMs(timeoutMs)
        , deadline(timeoutMs)
    {
    }

    bool openFile(const QString &path);
    bool openDecoder();
    void findDuration();
    qint64 duration() const override { return filmDuration; }
    qint64 bitRate() const override;
    int rotation() const override;
    QImage frameAt(qint64 ms, qint64 notBefore, qint64 *time) override;

private:
    bool seekAndDecode(qint64 ms, AVFrame *frame);
    bool seekBefore(qint64 ms, AVFrame *frame);
    void decodeUpTo(qint64 ms, qint64 notBefore, AVFrame *frame);
    qint64 timeOf(int64_t timestamp) const;
    bool decode(AVFrame *frame);

    const int timeoutMs;
    QDeadlineTimer deadline;
    Owned<AVFormatContext> format;
    Owned<AVCodecContext> decoder;
    AVStream *stream = nullptr;
    qint64 filmDuration = 0;
    bool atStart = true;
};

bool FfmpegFrames::openFile(const QString &path)
{
    AVFormatContext *context = avformat_alloc_context();
    if (!context)
        return false;
    context->interrupt_callback
        = { [](void *timer) -> int { return static_cast<QDeadlineTimer *>(timer)->hasExpired(); }, &deadline };
    if (avformat_open_input(&context, "file:" + QFile::encodeName(path), nullptr, nullptr) < 0)
        return false;
    format.reset(context);
    return avformat_find_stream_info(context, nullptr) >= 0;
}

bool FfmpegFrames::openDecoder()
{
    const AVCodec *codec = nullptr;
    const int index = av_find_best_stream(format.get(), AVMEDIA_TYPE_VIDEO, -1, -1, &codec, 0);
    if (index < 0)
        return false;
    stream = format->streams[index];
    for (unsigned i = 0; i < format->nb_streams; ++i) {
        if (format->streams[i] != stream)
            format->streams[i]->discard = AVDISCARD_ALL;
    }
    decoder.reset(avcodec_alloc_context3(codec));
    return decoder && avcodec_parameters_to_context(decoder.get(), stream->codecpar) >= 0
        && avcodec_open2(decoder.get(), codec, nullptr) >= 0;
}

// What is recorded live, as browsers do, has no duration in its header: its last frame tells it.
void FfmpegFrames::findDuration()
{
    filmDuration = qMax<qint64>(0, format->duration / (AV_TIME_BASE / 1000));
    const Owned<AVPacket> packet(av_packet_alloc());
    if (filmDuration > 0 || !packet)
        return;
    atStart = false;
    while (!deadline.hasExpired() && av_read_frame(format.get(), packet.get()) >= 0) {
        if (packet->stream_index == stream->index && packet->pts != AV_NOPTS_VALUE)
            filmDuration = qMax(filmDuration, timeOf(av_sat_add64(packet->pts, packet->duration)));
        av_packet_unref(packet.get());
    }
}

qint64 FfmpegFrames::bitRate() const
{
    const qint64 size = format->pb ? avio_size(format->pb) : 0;
    return format->bit_rate > 0 || size <= 0 || filmDuration <= 0 ? format->bit_rate
                                                                  : av_rescale(size, 8 * 1000, filmDuration);
}

template <typename Parameters, typename = void>
constexpr bool haveSideData = false;
template <typename Parameters>
constexpr bool haveSideData<Parameters, std::void_t<decltype(Parameters::coded_side_data)>> = true;

// Newer versions of FFmpeg keep this with the codec's parameters, and no longer with the stream.
template <typename Stream>
const int32_t *displayMatrix(const Stream &stream)
{
    const auto find = [](const AVPacketSideData *data, int count) -> const int32_t * {
        const auto *end = data + count, *found = std::find_if(data, end, [](const AVPacketSideData &one) {
            return one.type == AV_PKT_DATA_DISPLAYMATRIX && one.size >= 9 * sizeof(int32_t);
        });
        return found == end ? nullptr : reinterpret_cast<const int32_t *>(found->data);
    };
    if constexpr (haveSideData<std::remove_pointer_t<decltype(stream.codecpar)>>)
        return find(stream.codecpar->coded_side_data, stream.codecpar->nb_coded_side_data);
    else
        return find(stream.side_data, stream.nb_side_data);
}

int FfmpegFrames::rotation() const
{
    const int32_t *matrix = displayMatrix(*stream);
    if (!matrix)
        return 0;
    const double counterClockwise = av_display_rotation_get(matrix);
    return std::isnan(counterClockwise) ? 0 : (4 - qRound(counterClockwise / 90)) % 4 * 90;
}

bool FfmpegFrames::decode(AVFrame *frame)
{
    const Owned<AVPacket> packet(av_packet_alloc());
    while (packet && !deadline.hasExpired()) {
        const bool ended = av_read_frame(format.get(), packet.get()) < 0;
        // A damaged packet is passed over; the next may be whole.
        if (ended || packet->stream_index == stream->index)
            avcodec_send_packet(decoder.get(), ended ? nullptr : packet.get());
        av_packet_unref(packet.get());
        if (avcodec_receive_frame(decoder.get(), frame) >= 0)
            return true;
        if (ended)
            break;
    }
    return false;
}

bool FfmpegFrames::seekAndDecode(qint64 ms, AVFrame *frame)
{
    if (!std::exchange(atStart, false) || ms > 0) {
        const qint64 start = stream->start_time == AV_NOPTS_VALUE ? 0 : stream->start_time;
        const qint64 time = av_sat_add64(start, av_rescale_q(ms, { 1, 1000 }, stream->time_base));
        const auto rewind = [this] { return av_seek_frame(format.get(), -1, 0, AVSEEK_FLAG_BYTE) >= 0; };
        // Program streams have no index, and their first key frame may lie before their start time.
        const bool rewound = ms <= 0 && (format->iformat->flags & AVFMT_TS_DISCONT) && rewind();
        if (!rewound && av_seek_frame(format.get(), stream->index, time, AVSEEK_FLAG_BACKWARD) < 0 && ms <= 0)
            rewind();
        avcodec_flush_buffers(decoder.get());
    }
    return decode(frame);
}

// Without an index, a seek may land behind that time, or even behind the last key frame.
bool FfmpegFrames::seekBefore(qint64 ms, AVFrame *frame)
{
    for (qint64 back = 0;; back = back ? 4 * back : 1000) {
        const qint64 target = qMax<qint64>(0, ms - back);
        av_frame_unref(frame);
        const bool decoded = seekAndDecode(target, frame);
        if (target == 0 || (decoded && timeOf(frame->best_effort_timestamp) <= ms))
            return decoded;
    }
}

// In milliseconds; 0 when it is not known.
qint64 FfmpegFrames::timeOf(int64_t timestamp) const
{
    const qint64 start = stream->start_time == AV_NOPTS_VALUE ? 0 : stream->start_time;
    return timestamp == AV_NOPTS_VALUE ? 0
                                       : av_rescale_q(av_sat_sub64(timestamp, start), stream->time_base, { 1, 1000 });
}

// Goes on from the key frame in `frame` if that is too early.
void FfmpegFrames::decodeUpTo(qint64 ms, qint64 notBefore, AVFrame *frame)
{
    const Owned<AVFrame> next(av_frame_alloc());
    if (!next || timeOf(frame->best_effort_timestamp) >= notBefore)
        return;
    while (timeOf(frame->best_effort_timestamp) < ms && decode(next.get())) {
        av_frame_unref(frame);
        av_frame_move_ref(frame, next.get());
    }
}

// The pixels of DV, DVD and many camcorders are not square.
int displayWidth(const AVFrame &frame, AVRational pixelShape)
{
    const double ratio = pixelShape.den ? av_q2d(pixelShape) : 0;
    return ratio >= 0.25 && ratio <= 4 ? qMax(1, qRound(frame.width * ratio)) : frame.width;
}

QImage toImage(const AVFrame &frame, int width)
{
    const Owned<SwsContext> scaler(sws_getContext(frame.width, frame.height, AVPixelFormat(frame.format), width,
        frame.height, AV_PIX_FMT_RGBA, SWS_BILINEAR, nullptr, nullptr, nullptr));
    Owned<AVFrame> rgba(av_frame_alloc());
    if (!scaler || !rgba)
        return QImage();
    const int *coefficients = sws_getCoefficients(frame.colorspace);
    sws_setColorspaceDetails(
        scaler.get(), coefficients, frame.color_range == AVCOL_RANGE_JPEG, coefficients, 1, 0, 1 << 16, 1 << 16);

    // The converter writes past the end of rows that are not padded its way.
    rgba->format = AV_PIX_FMT_RGBA;
    rgba->width = width;
    rgba->height = frame.height;
    if (av_frame_get_buffer(rgba.get(), 0) < 0
        || sws_scale(scaler.get(), frame.data, frame.linesize, 0, frame.height, rgba->data, rgba->linesize) <= 0)
        return QImage();
    return QImage(rgba->data[0], width, frame.height, rgba->linesize[0], QImage::Format_RGBA8888).copy();
}

QImage FfmpegFrames::frameAt(qint64 ms, qint64 notBefore, qint64 *time)
{
    deadline.setRemainingTime(timeoutMs);
    const Owned<AVFrame> frame(av_frame_alloc());
    if (!frame || !seekBefore(ms, frame.get()))
        return QImage();
    decodeUpTo(ms, notBefore, frame.get());
    if (time)
        *time = qMax<qint64>(0, timeOf(frame->best_effort_timestamp));
    return toImage(*frame, displayWidth(*frame, av_guess_sample_aspect_ratio(format.get(), stream, frame.get())));
}

} // namespace

platform::VideoFrames *openVideoFrames(const QString &absolutePath, int timeoutMs)
{
    static std::once_flag silenced;
    std::call_once(silenced, av_log_set_level, AV_LOG_QUIET);
    auto frames = std::make_unique<FfmpegFrames>(timeoutMs);
    if (!frames->openFile(absolutePath) || !frames->openDecoder())
        return nullptr;
    frames->findDuration();
    return frames.release();
}
