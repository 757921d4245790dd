#include "widgets/commands/commandinfo.h"

#include "core/appsettings.h"
#include "core/mythumbsettings.h"
#include "core/product.h"
#include "platform/components.h"
#include "platform/webpage.h"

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

// In France and Czechia digits need Shift, so that Ctrl+Shift+2 is Ctrl+2, too. In Germany Ctrl+Shift+7 is Ctrl+/.
QList<QKeySequence> keysWith(const QKeySequence &key, int tableKey, const QSet<int> &taken)
{
    const auto digit = Qt::Key(tableKey & ~Qt::KeyboardModifierMask);
    const int withShift = Qt::CTRL | Qt::SHIFT | digit, everywhere = Qt::CTRL | Qt::ALT | digit;
    const bool isDigit = digit >= Qt::Key_0 && digit <= Qt::Key_9;
    if (!isDigit || tableKey != withShift || key != QKeySequence(tableKey) || taken.contains(everywhere))
        return { key };
    return { key, everywhere };
}

bool isHiddenCommand(const QByteArray &name)
{
    if (name == "cmd_removeBg") // needs an add-on
        return platform::findLibrary(AppSettings::instance()->userAddOnsFolder(), "BackgroundRemover.dll").isEmpty();
    if (name == "cmd_webUpload")
        return !product::hasImageHost();
    if (name == "cmd_webCapture")
        return !platform::canDrawWebPages();
    if (name == "cmd_checkUpdate")
        return product::address(product::UpdateServer).isEmpty();
    if (name == "cmd_plugins")
        return product::address(product::AddonServer).isEmpty();
    return false;
}
