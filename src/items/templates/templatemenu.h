// The menus from which the user picks a placeholder, and its insertion into a text field. GUI thread.
#pragma once

#include <QList>

class QMenu;
class QPoint;
class QString;
class QWidget;

enum TemplateMenuFlag {
    TemplateMenuNoFileIndex = 0x1,
    TemplateMenuNoCatalogFields = 0x2,
    TemplateMenuNoZoom = 0x4,
    TemplateMenuNoCounter = 0x8,
    TemplateMenuSavedImage = 0x10,
    TemplateMenuOutputNames = 0x8000,
    TemplateMenuXmp = 0x10000,
};

// A field, with the text that it has in the field table unless the row names another, or a submenu. An empty text is a
// separator. A table ends with an empty row.
struct TemplateMenuRow {
    constexpr TemplateMenuRow(int id = 0, const char *text = nullptr)
        : id(id)
        , text(text)
    {
    }
    constexpr TemplateMenuRow(const char *text, const TemplateMenuRow *submenu)
        : text(text)
        , submenu(submenu)
    {
    }

    int id = 0;
    const char *text;
    const TemplateMenuRow *submenu = nullptr;
};

extern const TemplateMenuRow templateMenuTable[];
extern const TemplateMenuRow exifCameraMenu[], exifImageMenu[], exifGpsMenu[];

// The actions carry the field id, or without `idData` the placeholder in its braces.
QMenu *buildTemplateMenu(QWidget *parent, const char *title, const TemplateMenuRow *table, int flags, bool idData);
// `field` is a QLineEdit or a QTextEdit. Returns at once; the field changes when the user has chosen.
void showTemplateMenu(const QPoint &globalPoint, QWidget *field, int flags);
bool insertTemplateField(QWidget *field, int id);
// The actions of these menus carry the placeholder in its braces.
QMenu *createTemplateMenu(const QString &title, QWidget *parent, const QList<int> &ids);
QList<QMenu *> templateExifMenus(QWidget *parent);
