#include "items/templates/templatemenu.h"

#include "items/templates/templatefieldtable.h"
#include "widgets/themedmenu.h"

#include <QRegularExpression>
#include <QTextEdit>

namespace {

struct Insertion {
    int position;
    QString text;
    int cursorOffset; // from `position`
};

const char *translationContext(int id)
{
    if (id <= FieldCounter || isDateLetter(id))
        return "MenuTemplate";
    if (isExifField(id))
        return "InfoExif";
    return isIptcField(id) || isXmpField(id) ? "InfoIptc" : "Info";
}

bool isHidden(const TemplateMenuRow &row, int flags)
{
    // A submenu is known by its first entry.
    const int first = row.submenu ? row.submenu->id : 0;
    return (row.id == FieldFileIndex && flags & TemplateMenuNoFileIndex)
        || (row.id >= FieldTagStatus && row.id <= FieldCategories && flags & TemplateMenuNoCatalogFields)
        || (row.id == FieldZoom && flags & TemplateMenuNoZoom)
        || (row.id == FieldCounter && flags & TemplateMenuNoCounter)
        || ((row.id == FieldOutputFilename || row.id == FieldOutputFilenameExt) && !(flags & TemplateMenuOutputNames))
        || (first == FieldDstWidth && !(flags & TemplateMenuSavedImage))
        || (isXmpField(first) && !(flags & TemplateMenuXmp));
}

QMenu *newMenu(const QString &title, QWidget *parent)
{
    QMenu *menu = new ThemedMenu(title, parent);
    menu->setWindowFlag(Qt::FramelessWindowHint);
    return menu;
}

QString placeholderOf(int id, const char *format = "")
{
    const char *name = templateFieldName(id);
    return name ? QStringLiteral("{%1%2}").arg(name, format) : QString();
}

Insertion placePlaceholder(int id, const QString &text, int cursor)
{
    const bool isExifDate = isExifField(id) && isDateField(id);
    const QString placeholder = id == FieldCounter ? "#" : placeholderOf(id, isExifDate ? " [Y-m-d_H-M-S]" : "");
    const QString before = text.left(cursor);
    if ((before.count('{') - before.count('}')) % 2 != 0) {
        const int end = text.indexOf('}', cursor);
        cursor = end < 0 ? text.size() : end + 1;
    }
    return { cursor, placeholder, placeholder.size() };
}

// The letter goes into the format of the placeholder at or before the cursor.
Insertion placeDateLetter(int id, const QString &text, int cursor)
{
    const QString letter(QLatin1Char("YymdHMSBbAa"[id - FieldDateYear]));
    const int start = qMax(0, text.left(cursor + 1).lastIndexOf('{'));
    const int end = text.indexOf(QRegularExpression(R"([\]}])"), start);
    if (end <= 0)
        return { cursor, letter, 1 };
    if (text[end] == ']')
        return { end, letter, 1 };
    const QString format = (text.mid(end + 1, 1) == " " ? "[" : " [") + letter + ']';
    return { end, format, format.size() - 1 };
}

Insertion place(int id, const QString &text, int cursor)
{
    return isDateLetter(id) ? placeDateLetter(id, text, cursor) : placePlaceholder(id, text, cursor);
}

} // namespace

QMenu *buildTemplateMenu(QWidget *parent, const char *title, const TemplateMenuRow *table, int flags, bool idData)
{
    QMenu *menu = newMenu(QCoreApplication::translate("MenuTemplate", title), parent);
    for (const TemplateMenuRow *row = table; row->id || row->text; ++row) {
        if (isHidden(*row, flags))
            continue;
        if (row->submenu) {
            menu->addMenu(buildTemplateMenu(menu, row->text, row->submenu, flags, true));
        } else if (!row->id) {
            menu->addSeparator();
        } else {
            const char *text = row->text ? row->text : findTemplateField(row->id)->label;
            QAction *action = menu->addAction(QCoreApplication::translate(translationContext(row->id), text));
            action->setData(idData ? QVariant(row->id) : QVariant(placeholderOf(row->id)));
        }
    }
    return menu;
}

void showTemplateMenu(const QPoint &globalPoint, QWidget *field, int flags)
{
    QMenu *menu = buildTemplateMenu(field, "", templateMenuTable, flags, true);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    QObject::connect(menu, &QMenu::triggered, field,
        [field](const QAction *action) { insertTemplateField(field, action->data().toInt()); });
    menu->popup(globalPoint);
}

// The text goes in as if it were typed, so the user can undo it.
bool insertTemplateField(QWidget *field, int id)
{
    if (id != FieldCounter && !isDateLetter(id) && !templateFieldName(id))
        return false;
    if (auto *line = qobject_cast<QLineEdit *>(field)) {
        const Insertion insertion = place(id, line->text(), line->cursorPosition());
        line->setCursorPosition(insertion.position);
        line->insert(insertion.text);
        line->setCursorPosition(insertion.position + insertion.cursorOffset);
        return true;
    }
    auto *box = qobject_cast<QTextEdit *>(field);
    if (!box)
        return false;
    QTextCursor cursor = box->textCursor();
    const Insertion insertion = place(id, box->toPlainText(), qMax(0, cursor.position()));
    cursor.setPosition(insertion.position);
    cursor.insertText(insertion.text);
    cursor.setPosition(insertion.position + insertion.cursorOffset);
    box->setTextCursor(cursor);
    return true;
}

QMenu *createTemplateMenu(const QString &title, QWidget *parent, const QList<int> &ids)
{
    QMenu *menu = newMenu(title, parent);
    for (int id : ids) {
        const TemplateField *field = findTemplateField(id);
        if (!field)
            continue;
        const char *context = isXmpField(id) ? "Info" : translationContext(id);
        menu->addAction(QCoreApplication::translate(context, field->label))->setData(placeholderOf(id));
    }
    return menu;
}

QList<QMenu *> templateExifMenus(QWidget *parent)
{
    return { buildTemplateMenu(parent, "EXIF - Camera", exifCameraMenu, 0, false),
        buildTemplateMenu(parent, "EXIF - Image", exifImageMenu, 0, false),
        buildTemplateMenu(parent, "EXIF - GPS", exifGpsMenu, 0, false) };
}
