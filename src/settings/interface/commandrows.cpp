/*
 * Supplies the icon, the text and the filter test for rows that show commands.
 */
#include "settings/interface/commandrows.h"

#include "core/icons.h"
#include "widgets/commands/commandinfo.h"

#include <QRegularExpression>
#include <QTreeWidgetItem>

QIcon commandIcon(const CommandInfo &command)
{
    if (const QIcon icon = command.icon ? namedIcon(command.icon) : QIcon(); !icon.isNull())
        return icon;
    QPixmap blank(16, 16);
    blank.fill(Qt::transparent);
    return blank;
}

QString plainCommandText(const CommandInfo &command, const char *menuName)
{
    // "&Open" becomes "Open" and "Save && Close" becomes "Save & Close"; an "&" before a space
    // stays.
    static const QRegularExpression accessKey("&(\\S)");
    return commandText(command, menuName).replace(accessKey, "\\1");
}

bool rowContains(const QTreeWidgetItem *row, int columns, const QString &text)
{
    for (int column = 0; column < columns; ++column) {
        // Each string contains the empty one, so an empty filter matches.
        if (row->text(column).contains(text, Qt::CaseInsensitive))
            return true;
    }
    return false;
}
