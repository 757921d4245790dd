#include "platform/scanner.h"

#include "platform/components.h"
#include "platform/module.h"

#include <QCoreApplication>

#include <cmath>
#include <cstring>
#include <sane/sane.h>
#include <sane/saneopts.h>

namespace {

struct Sane {
    platform::Module module;
    decltype(&::sane_get_devices) getDevices;
    decltype(&::sane_open) open;
    decltype(&::sane_close) close;
    decltype(&::sane_get_option_descriptor) getOption;
    decltype(&::sane_control_option) controlOption;
    decltype(&::sane_get_parameters) getParameters;
    decltype(&::sane_start) start;
    decltype(&::sane_read) read;
    decltype(&::sane_cancel) cancel;
    decltype(&::sane_strstatus) statusText;

    bool load();
};

struct Option {
    SANE_Int number = 0;
    const SANE_Option_Descriptor *descriptor = nullptr;
};

// The pixels of one page as the device sends them: once for all, or once for each colour.
struct RawPage {
    SANE_Parameters parameters = {};
    QByteArray planes[3]; // only the first, unless the colours come one by one
};

} // namespace

bool Sane::load()
{
    const QString file = platform::findLibrary(QString(), QStringLiteral("sane"));
    decltype(&::sane_init) init;
    return !file.isEmpty() && module.open(file) && module.resolve(init, "sane_init")
        && module.resolve(getDevices, "sane_get_devices") && module.resolve(open, "sane_open")
        && module.resolve(close, "sane_close") && module.resolve(getOption, "sane_get_option_descriptor")
        && module.resolve(controlOption, "sane_control_option") && module.resolve(getParameters, "sane_get_parameters")
        && module.resolve(start, "sane_start") && module.resolve(read, "sane_read")
        && module.resolve(cancel, "sane_cancel") && module.resolve(statusText, "sane_strstatus")
        && init(nullptr, nullptr) == SANE_STATUS_GOOD;
}

// Null without the drivers. Some of them have threads of their own, so they stay until the program ends.
static const Sane *sane()
{
    static auto *const library = new Sane;
    static const bool loaded = library->load();
    return loaded ? library : nullptr;
}

static Option findOption(void *handle, const char *name)
{
    for (SANE_Int number = 1; handle; ++number) {
        const SANE_Option_Descriptor *descriptor = sane()->getOption(handle, number);
        if (!descriptor)
            break;
        if (descriptor->name && !std::strcmp(descriptor->name, name) && SANE_OPTION_IS_ACTIVE(descriptor->cap))
            return { number, descriptor };
    }
    return {};
}

static QStringList textChoices(void *handle, const char *name)
{
    QStringList texts;
    const SANE_Option_Descriptor *option = findOption(handle, name).descriptor;
    if (option && option->constraint_type == SANE_CONSTRAINT_STRING_LIST) {
        for (const SANE_String_Const *text = option->constraint.string_list; *text; ++text)
            texts += QString::fromUtf8(*text);
    }
    return texts;
}

static bool setText(void *handle, const char *name, const QString &text)
{
    const Option option = findOption(handle, name);
    QByteArray value = text.toUtf8();
    if (!option.descriptor || option.descriptor->type != SANE_TYPE_STRING || value.size() >= option.descriptor->size)
        return false;
    // The driver may write its own choice back, up to the option's size.
    value.resize(option.descriptor->size);
    std::memset(value.data() + text.toUtf8().size(), 0, size_t(value.size() - text.toUtf8().size()));
    return sane()->controlOption(handle, option.number, SANE_ACTION_SET_VALUE, value.data(), nullptr)
        == SANE_STATUS_GOOD;
}

static bool setNumber(void *handle, const Option &option, SANE_Word value)
{
    return option.descriptor && SANE_OPTION_IS_SETTABLE(option.descriptor->cap)
        && sane()->controlOption(handle, option.number, SANE_ACTION_SET_VALUE, &value, nullptr) == SANE_STATUS_GOOD;
}

static double toReal(const SANE_Option_Descriptor *option, SANE_Word value)
{
    return option->type == SANE_TYPE_FIXED ? SANE_UNFIX(value) : value;
}

QVector<platform::ScannerInfo> platform::scanners()
{
    QVector<ScannerInfo> found;
    const SANE_Device **devices = nullptr;
    if (!sane() || sane()->getDevices(&devices, false) != SANE_STATUS_GOOD || !devices)
        return found;
    for (; *devices; ++devices)
        found.append({ QString::fromUtf8((*devices)->name), QString::fromUtf8((*devices)->vendor),
            QString::fromUtf8((*devices)->model) });
    return found;
}

platform::Scanner::~Scanner()
{
    close();
}

void platform::Scanner::close()
{
    if (handle)
        sane()->close(std::exchange(handle, nullptr));
}

bool platform::Scanner::fail(int status)
{
    errorText = QString::fromUtf8(sane()->statusText(SANE_Status(status)));
    return false;
}

bool platform::Scanner::open(const QString &device)
{
    close();
    errorText.clear();
    if (!sane()) {
        errorText = QCoreApplication::translate("Scanner", "The system has no scanner drivers.");
        return false;
    }
    const SANE_Status status = sane()->open(device.toUtf8().constData(), &handle);
    if (status != SANE_STATUS_GOOD) {
        handle = nullptr;
        return fail(status);
    }
    return true;
}

QStringList platform::Scanner::sources() const
{
    return textChoices(handle, SANE_NAME_SCAN_SOURCE);
}

QStringList platform::Scanner::modes() const
{
    return textChoices(handle, SANE_NAME_SCAN_MODE);
}

QVector<int> platform::Scanner::resolutions() const
{
    QVector<int> list;
    const SANE_Option_Descriptor *option = findOption(handle, SANE_NAME_SCAN_RESOLUTION).descriptor;
    if (!option)
        return list;
    if (option->constraint_type == SANE_CONSTRAINT_WORD_LIST) {
        const SANE_Word *words = option->constraint.word_list; // the first is their number
        for (SANE_Word i = 1; i <= words[0]; ++i)
            list += qRound(toReal(option, words[i]));
    } else if (option->constraint_type == SANE_CONSTRAINT_RANGE) {
        const double least = toReal(option, option->constraint.range->min),
                     most = toReal(option, option->constraint.range->max);
        for (const int usual : { 75, 100, 150, 200, 300, 400, 600, 1200, 2400, 4800 }) {
            if (usual >= least && usual <= most)
                list += usual;
        }
    }
    std::sort(list.begin(), list.end());
    return list;
}

bool platform::Scanner::setSource(const QString &source)
{
    return setText(handle, SANE_NAME_SCAN_SOURCE, source);
}

bool platform::Scanner::setMode(const QString &mode)
{
    return setText(handle, SANE_NAME_SCAN_MODE, mode);
}

bool platform::Scanner::setResolution(int dpi)
{
    const Option option = findOption(handle, SANE_NAME_SCAN_RESOLUTION);
    const bool isFixed = option.descriptor && option.descriptor->type == SANE_TYPE_FIXED;
    return setNumber(handle, option, isFixed ? SANE_FIX(dpi) : dpi);
}

static QString textValue(void *handle, const char *name)
{
    const Option option = findOption(handle, name);
    if (!option.descriptor || option.descriptor->type != SANE_TYPE_STRING)
        return QString();
    QByteArray value(option.descriptor->size + 1, 0);
    sane()->controlOption(handle, option.number, SANE_ACTION_GET_VALUE, value.data(), nullptr);
    return QString::fromUtf8(value.constData());
}

bool platform::Scanner::hasFeeder() const
{
    const QString source = textValue(handle, SANE_NAME_SCAN_SOURCE);
    return source.contains("adf", Qt::CaseInsensitive) || source.contains("feeder", Qt::CaseInsensitive);
}

void platform::Scanner::selectArea(const QRectF &part)
{
    const struct {
        const char *name;
        double place;
    } sides[] = { { SANE_NAME_SCAN_TL_X, part.left() }, { SANE_NAME_SCAN_TL_Y, part.top() },
        { SANE_NAME_SCAN_BR_X, part.right() }, { SANE_NAME_SCAN_BR_Y, part.bottom() } };
    for (const auto &side : sides) {
        const Option option = findOption(handle, side.name);
        if (!option.descriptor || option.descriptor->constraint_type != SANE_CONSTRAINT_RANGE)
            continue;
        const SANE_Range *range = option.descriptor->constraint.range;
        setNumber(handle, option, SANE_Word(std::lround(range->min + (double(range->max) - range->min) * side.place)));
    }
}

static int resolutionOf(void *handle)
{
    const Option option = findOption(handle, SANE_NAME_SCAN_RESOLUTION);
    SANE_Word value = 0;
    if (!option.descriptor
        || sane()->controlOption(handle, option.number, SANE_ACTION_GET_VALUE, &value, nullptr) != SANE_STATUS_GOOD)
        return 0;
    return qRound(toReal(option.descriptor, value));
}

// 8 bits of each colour. Deeper samples are in this machine's byte order.
static int sampleAt(const RawPage &page, int plane, qint64 index)
{
    const QByteArray &bytes = page.planes[plane];
    if (page.parameters.depth == 8)
        return uchar(bytes[int(index)]);
    quint16 sample;
    std::memcpy(&sample, bytes.constData() + 2 * index, sizeof sample);
    return sample >> 8;
}

static QImage toImage(const RawPage &page, int resolution)
{
    const SANE_Parameters &p = page.parameters;
    const bool inPlanes = p.format != SANE_FRAME_GRAY && p.format != SANE_FRAME_RGB;
    const int samples = p.format == SANE_FRAME_RGB ? 3 : 1, rowBytes = p.bytes_per_line;
    int rows = rowBytes > 0 ? page.planes[0].size() / rowBytes : 0;
    if (inPlanes)
        rows = qMin(rows, qMin(page.planes[1].size(), page.planes[2].size()) / rowBytes);
    const qint64 neededBytes = (qint64(p.pixels_per_line) * samples * p.depth + 7) / 8;
    const bool isKnown = p.depth == 8 || p.depth == 16 || (p.depth == 1 && p.format == SANE_FRAME_GRAY);
    if (rows < 1 || p.pixels_per_line < 1 || neededBytes > rowBytes || !isKnown)
        return QImage();

    const QImage::Format format = p.depth == 1 ? QImage::Format_Mono
        : p.format == SANE_FRAME_GRAY          ? QImage::Format_Grayscale8
                                               : QImage::Format_RGB32;
    QImage image(p.pixels_per_line, rows, format);
    if (image.isNull())
        return image;
    if (p.depth == 1)
        image.setColorTable({ qRgb(255, 255, 255), qRgb(0, 0, 0) });
    const int samplesPerRow = rowBytes / qMax(p.depth / 8, 1);
    for (int y = 0; y < rows; ++y) {
        uchar *out = image.scanLine(y);
        if (p.depth == 1) {
            std::memcpy(out, page.planes[0].constData() + qint64(y) * rowBytes, size_t(neededBytes));
            continue;
        }
        const qint64 row = qint64(y) * samplesPerRow;
        for (int x = 0; x < image.width(); ++x) {
            if (format == QImage::Format_Grayscale8)
                out[x] = uchar(sampleAt(page, 0, row + x));
            else if (inPlanes)
                reinterpret_cast<QRgb *>(out)[x]
                    = qRgb(sampleAt(page, 0, row + x), sampleAt(page, 1, row + x), sampleAt(page, 2, row + x));
            else
                reinterpret_cast<QRgb *>(out)[x] = qRgb(sampleAt(page, 0, row + 3 * x),
                    sampleAt(page, 0, row + 3 * x + 1), sampleAt(page, 0, row + 3 * x + 2));
        }
    }
    constexpr double inchesPerMetre = 1 / 0.0254;
    image.setDotsPerMeterX(qRound(resolution * inchesPerMetre));
    image.setDotsPerMeterY(qRound(resolution * inchesPerMetre));
    return image;
}

// Everything up to the end of the frame. A hand scanner doesn't know its number of lines.
static SANE_Status readFrame(
    void *handle, const SANE_Parameters &frame, QByteArray *bytes, const std::function<bool(double part)> &goOn)
{
    const qint64 expected = qint64(frame.bytes_per_line) * qMax(frame.lines, 0);
    constexpr int chunk = 64 * 1024;
    if (expected > INT_MAX - chunk)
        return SANE_STATUS_NO_MEM;
    bytes->reserve(int(expected) + chunk);
    while (goOn(expected > 0 ? double(bytes->size()) / expected : 0)) {
        const int before = bytes->size();
        if (before > INT_MAX - chunk)
            return SANE_STATUS_NO_MEM;
        bytes->resize(before + chunk);
        SANE_Int length = 0;
        const SANE_Status status
            = sane()->read(handle, reinterpret_cast<SANE_Byte *>(bytes->data()) + before, chunk, &length);
        bytes->resize(before + (status == SANE_STATUS_GOOD ? qBound(0, length, chunk) : 0));
        if (status != SANE_STATUS_GOOD)
            return status == SANE_STATUS_EOF ? SANE_STATUS_GOOD : status;
    }
    return SANE_STATUS_CANCELLED;
}

static SANE_Status readPage(void *handle, RawPage *page, const std::function<bool(int percent)> &goOn)
{
    for (int frame = 0;; ++frame) {
        SANE_Status status = sane()->start(handle);
        if (status != SANE_STATUS_GOOD)
            return status;
        SANE_Parameters parameters = {};
        status = sane()->getParameters(handle, &parameters);
        if (status != SANE_STATUS_GOOD)
            return status;
        const bool isPlane = parameters.format >= SANE_FRAME_RED && parameters.format <= SANE_FRAME_BLUE;
        const int frames = isPlane ? 3 : 1;
        QByteArray &bytes = page->planes[isPlane ? parameters.format - SANE_FRAME_RED : 0];
        bytes.clear();
        status = readFrame(
            handle, parameters, &bytes, [&](double part) { return goOn(int(100 * (frame + part) / frames)); });
        if (status != SANE_STATUS_GOOD)
            return status;
        page->parameters = parameters;
        if (parameters.last_frame || frame == 2)
            return SANE_STATUS_GOOD;
    }
}

QImage platform::Scanner::scan(const std::function<bool(int percent)> &goOn)
{
    errorText.clear();
    if (!handle)
        return QImage();
    // Some drivers begin with a part of the glass, and none takes a corner that lies beyond the opposite one.
    const QRectF whole(0, 0, 1, 1);
    selectArea(whole);
    if (area != whole)
        selectArea(area);
    RawPage page;
    const SANE_Status status = readPage(handle, &page, goOn);
    // A feeder would throw the next sheet out.
    if (status != SANE_STATUS_GOOD || !hasFeeder())
        sane()->cancel(handle);
    if (status == SANE_STATUS_NO_DOCS || status == SANE_STATUS_CANCELLED)
        return QImage();
    if (status != SANE_STATUS_GOOD) {
        fail(status);
        return QImage();
    }
    const QImage image = toImage(page, resolutionOf(handle));
    if (image.isNull())
        errorText = QCoreApplication::translate("Scanner", "The scanner sent no picture.");
    return image;
}
