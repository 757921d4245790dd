/*
 * Carries the output values of a script that has been read over into the settings of a run. The
 * folder and the name template are translated on the way, the other values are converted to their
 * types. The settings are filled in even when the answer is false, so the caller must look at it
 * before using them.
 */
#include "tools/convert/scripts/outputparams.h"

#include "libzov/core/zov.h"

QString portableNameTemplate(const QString &text)
{
    QString portable;
    for (int i = 0; i < text.size(); ++i) {
        // An escaping pair is copied whole, and the second character is skipped so that it can't
        // begin another pair: "a\b\#" becomes "a/b\#".
        const bool escapes = text[i] == '\\' && i + 1 < text.size() && (text[i + 1] == '#' || text[i + 1] == '\\');
        if (escapes)
            portable += text[i++];
        portable += text[i] == '\\' && !escapes ? QChar('/') : text[i];
    }
    return portable;
}

QString expandFolderVariable(QString folder)
{
    const int start = folder.indexOf('%'), end = folder.indexOf('%', start + 1);
    if (start < 0 || end < 0)
        return folder;
    const QString value = qEnvironmentVariable(folder.mid(start + 1, end - start - 1).toLocal8Bit().constData());
    // A variable that is unset or empty leaves its "%NAME%" in the folder's text.
    return value.isEmpty() ? folder : folder.replace(start, end - start + 1, value);
}

bool applyScriptOutput(const ScriptOutput &script, ConvertSettings *settings)
{
    for (const ScriptEntry &format : script.formats)
        settings->loadOptions.saveSettings.fromParams(format.name.toLower(), format.params);

    const ProcessParams &output = script.output, &options = script.options;
    settings->folder = expandFolderVariable(output.value("folder").toString());
    settings->filename = portableNameTemplate(output.value("filename").toString());
    settings->nameCase = NameCase(output.value("case").toInt());
    settings->startIndex = output.value("startIndex").toInt();
    settings->overwrite = options.value("overwrite").toInt();

    // Each entry refers to a field of the settings, so the loop below writes straight into them.
    const struct {
        const char *name;
        bool &field;
    } switches[] = {
        { "orgDate", settings->orgDate },
        { "keepMeta", settings->keepMeta },
        { "keepICC", settings->keepICC },
        { "keepFolder", settings->keepFolder },
        { "checkFilesize", settings->checkFilesize },
        { "keepParentFolder", settings->keepParentFolder },
        { "keepExtension", settings->keepExtension },
        { "delOrg", settings->delOrg },
        { "multipage", settings->multipage },
        { "allPages", settings->allPages },
    };
    for (const auto &entry : switches)
        entry.field = options.value(entry.name).toBool();

    const QString format = output.value("format").toString().toLower();
    // No format at all is stored as -1 and accepted; a named one has to be writable.
    settings->format = format.isEmpty() ? -1 : zovGetFormatIndexByName(format.toLatin1().constData());
    return format.isEmpty() || zovFormatIsWritable(settings->format);
}
