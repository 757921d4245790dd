#include "widgets/commands/commandinfo.h"

#include "core/appsettings.h"
#include "core/mythumbsettings.h"
#include "platform/components.h"

#include <QSet>

QString commandText(const CommandInfo &command, const char *menuName)
{
    QString text = command.text ? QCoreApplication::translate(menuName, command.text) : QString();
    if (text.contains(labelPlaceholder))
        text.replace(labelPlaceholder, labelText(qMax(command.id, 0)));
    return text;
}

QString labelText(int label)
{
    return MyThumbSettings::instance()->labelName(label).replace('&', "&&");
}

bool isHiddenCommand(const QByteArray &name)
{
    // Take a command off this list together with the NOT_BUILT of its slot.
    static const QSet<QByteArray> hidden = { // sharing
        "cmd_webUpload", "cmd_plugins",
        // capture, scanning, printing
        "cmd_capture", "cmd_twainSource", "cmd_twainScan", "cmd_twainScanInto", "cmd_print", "cmd_printSelection"
    };
    if (name == "cmd_removeBg") // needs an add-on
        return platform::findLibrary(AppSettings::instance()->userAddOnsFolder(), "BackgroundRemover.dll").isEmpty();
    return hidden.contains(name);
}
