/*
 * Turns the state of a dialog into bytes and back, and lines of a text file into states.
 * toByteArray() and read() must handle the same fields in the same order. The bytes don't say
 * whether they belong to a canvas, so the caller must pass the same flag to both.
 */
#include "tools/adjust/resizepresets.h"

#include "core/listfile.h"
#include "core/recordstream.h"

constexpr int currentVersion = 3;

QByteArray ResizeState::toByteArray(bool canvas) const
{
    QByteArray bytes;
    RecordStream stream(&bytes);
    stream << currentVersion << mode;
    // The mode decides how many numbers follow and of which type, and read() repeats that choice.
    // Whole numbers lose their fraction: 800.9 pixels are stored as 800.
    switch (mode) {
    case Pixels:
        stream << int(width) << int(height);
        break;
    case Percent:
        stream << width << height;
        break;
    case Megapixels:
        stream << width;
        break;
    default:
        stream << int(width);
    }
    stream << keepRatio << printSize.width() << printSize.height() << resolution << printUnit << resolutionUnit;
    if (canvas)
        stream << position << color;
    else
        stream << resample << gammaCorrect << sharpen << sharpenAmount << filter;
    return bytes;
}

static double readInteger(QDataStream &stream)
{
    // The stream reads by the type of the variable, so a stored int can't be read straight into a
    // double field.
    int value = 0;
    stream >> value;
    return value;
}

static double readReal(QDataStream &stream)
{
    double value = 0;
    stream >> value;
    return value;
}

bool ResizeState::read(const QByteArray &bytes, bool canvas)
{
    RecordStream stream(bytes);
    int version = 0;
    stream >> version;
    // Empty bytes fail by the status, those of a newer version by the number, both before a field
    // has changed.
    if (stream.status() != QDataStream::Ok || version < 1 || version > currentVersion)
        return false;
    // Here both sides are integers whatever the mode, which comes after them.
    if (version == 1) {
        width = readInteger(stream);
        height = readInteger(stream);
        stream >> keepRatio >> mode;
    } else {
        stream >> mode;
        const bool isReal = mode == Percent || mode == Megapixels;
        width = isReal ? readReal(stream) : readInteger(stream);
        // In the other modes the height keeps its former value.
        if (mode == Pixels || mode == Percent)
            height = isReal ? readReal(stream) : readInteger(stream);
        stream >> keepRatio;
    }
    printSize.setWidth(readReal(stream));
    printSize.setHeight(readReal(stream));
    stream >> resolution >> printUnit >> resolutionUnit;
    if (canvas) {
        stream >> position >> color;
    } else {
        stream >> resample >> gammaCorrect;
        // Fields that an older version lacks keep their values too.
        if (version >= 2)
            stream >> sharpen >> sharpenAmount;
        if (version >= 3)
            stream >> filter;
    }
    return true;
}

static ResizePresetLine parseLine(const QString &text)
{
    const QStringList parts = text.split(',');
    ResizePresetLine line;
    // "800x600,SVGA" has the label "SVGA"; without a comma the text is its own label, such as
    // "50%".
    const QString label = parts.value(parts.size() == 2 ? 1 : 0).simplified();
    QString size = parts.first();
    if (size.contains('%')) {
        line.percent = size.remove('%').toInt();
        line.label = label;
        return line;
    }
    // The letter has to go before the split, or the "6i" of "4x6i" would convert to 0.
    line.inches = size.endsWith('i');
    if (line.inches)
        size.chop(1);
    const QStringList sides = size.split('x');
    // Any other text leaves the sizes at 0, and readResizePresets() drops the line.
    if (sides.size() == 2) {
        line.width = sides[0].toInt();
        line.height = sides[1].toInt();
        line.label = label;
    }
    return line;
}

QList<ResizePresetLine> readResizePresets()
{
    QList<ResizePresetLine> lines;
    for (const QString &text : readPresetLines("ResizePresets.txt")) {
        const ResizePresetLine line = parseLine(text);
        // Anything else would make a picture of no size.
        if (line.percent > 0 || (line.width > 0 && line.height > 0))
            lines << line;
    }
    return lines;
}

ResizeState presetLineToState(const ResizePresetLine &line, ResizeState current)
{
    // A line of "50%" gives 50 for both sides in Percent mode, and "800x600" gives 800 and 600 in
    // Pixels.
    current.mode = line.percent ? ResizeState::Percent : ResizeState::Pixels;
    current.width = line.percent ? line.percent : line.width;
    current.height = line.percent ? line.percent : line.height;
    // These options are fixed for each line; those not set here, such as sharpen and filter, carry
    // over from the current state.
    current.keepRatio = false;
    current.resample = true;
    current.position = 4;
    current.color = Qt::black;
    // For "4x6i" the print size becomes 4 by 6, and zeros for the other size leave it to count
    // alone.
    if (line.inches) {
        current.width = current.height = 0;
        current.printSize = QSizeF(line.width, line.height);
        current.printUnit = 1;
    }
    return current;
}
