#include "tools/convert/window/convertexport.h"

#include <algorithm>

struct OptionSwitch {
    const char *format, *option, *text; // with "%1" for the value; others are switches for a true
};

static const OptionSwitch optionSwitches[] = {
    { "webp", "quality", "-q %1 " },
    { "jpeg", "quality", "-q %1 " },
    { "jpeg", "optimizeHuffman", "-opthuff " },
    { "jpeg", "progressive", "-i " },
    { "jpegli", "quality", "-q %1 " },
    { "png", "level", "-clevel %1 " },
    { "png", "interlaced", "-i " },
    { "tiff", "compress", "-c %1 " },
    { "tiff", "quality", "-q %1 " },
};

static QString optionText(const QString &format, const ProcessParam &option)
{
    for (const OptionSwitch &entry : optionSwitches) {
        if (format != entry.format || option.name != entry.option)
            continue;
        const QString text = entry.text;
        if (!text.contains("%1"))
            return option.value.toBool() ? text : QString();
        const bool isDeflate = format == "tiff" && option.name == "compress" && option.value.toInt() == 5;
        return text.arg(isDeflate ? "8" : option.value.toString());
    }
    return QString();
}

static QString formatText(const ScriptOutput &script)
{
    const QString format = script.output.value("format").toString().toLower();
    const auto isKnown = [&](const OptionSwitch &entry) { return format == entry.format; };
    if (std::none_of(std::begin(optionSwitches), std::end(optionSwitches), isKnown))
        return QString();
    QString text = "-out " + format + ' ';
    for (const ScriptEntry &entry : script.formats) {
        for (const ProcessParam &option : entry.params.params)
            text += optionText(format, option);
    }
    return text;
}

QString commandForMorphlet(
    const QList<ProcessEntry> &actions, const ScriptOutput &script, const QStringList &files, QStringList *leftOut)
{
    QString command = "morphlet ";
    for (const ProcessEntry &action : actions)
        command += QString::fromLatin1(action.process->commandLine(action.params)) + ' ';
    command += formatText(script);
    for (const QString &file : files) {
        // A quote ends the argument, and a line end the command.
        if (file.contains('"') || file.contains('\n') || file.contains('\r'))
            leftOut->append(file);
        else
            command += '"' + QString(file).replace('%', "%%") + "\" ";
    }
    return command;
}
