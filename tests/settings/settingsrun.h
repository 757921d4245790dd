// Drives the settings dialog as a user would, between "starts" of the program.
#pragma once

#include "core/appsettings.h"
#include "core/autocorrectmanager.h"
#include "core/filetypemanager.h"
#include "core/mythumbsettings.h"
#include "core/viewsettings.h"
#include "disk/sidefiles/companionfiles.h"
#include "image/loadoptions.h"
#include "settings/dlgsettings.h"
#include "widgets/commands/contextmenumanager.h"
#include "widgets/commands/shortcutmanager.h"
#include "widgets/commands/toolbarmanager.h"

#include <QListWidget>

// Forgets all that is in memory and reads the settings file again.
inline void restart()
{
    // Some objects are destroyed and made anew, the rest reloaded in place. Pointers and
    // references to the destroyed ones, and to the store of the old AppSettings, must not be used
    // after this.
    AutoCorrectManager::destroyInstance();
    AppSettings::destroyInstance();
    QSettings &store = AppSettings::instance()->settings();
    AppSettings::instance()->load(store);
    *LoadOptions::instance() = LoadOptions();
    LoadOptions::instance()->read("Load", &store);
    LoadOptions::instance()->saveSettings.readSave("Save", &store);
    MyThumbSettings::destroyInstance();
    MyThumbSettings::instance()->load(store);
    ViewSettings::destroyInstance();
    ViewSettings::instance()->load(store);
    FileTypeManager::instance()->readCategories(store);
    CompanionFiles::instance()->readSettings(store);
    ShortcutManager::destroyInstance();
    ShortcutManager::instance()->load(store.value("Start/shortcut").toString());
    ToolBarManager::destroyInstance();
    ToolBarManager::instance()->load(store.value("Start/toolbar").toString());
    ContextMenuManager::instance()->load({});
}

inline void startWithDefaults()
{
    // Has to come before restart(), which would otherwise load the old values again.
    AppSettings::instance()->settings().clear();
    // These files lie outside the store, so clearing it leaves them. The names are appended as
    // they are, so the folder must end in a separator.
    for (const char *name : { "autocorrect.txt", "default.cmenu" })
        QFile::remove(AppSettings::instance()->userDataFolder() + name);
    restart();
}

// Answers every message box with Yes or OK while it lives.
class MessageLog : public QObject {
public:
    // A filter on the application sees the events of its widgets, so boxes opened deep inside a
    // dialog are caught too. Qt drops the filter when this object is destroyed.
    MessageLog() { qApp->installEventFilter(this); }

    QStringList texts;

private:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        auto box = event->type() == QEvent::Show ? qobject_cast<QMessageBox *>(watched) : nullptr;
        if (box) {
            texts << box->text();
            QAbstractButton *yes = box->button(QMessageBox::Yes);
            // The click waits for the event loop, as the box is still being shown at this point.
            // button() gives null where there is no Yes, and OK is taken then.
            QTimer::singleShot(0, yes ? yes : box->button(QMessageBox::Ok), &QAbstractButton::click);
        }
        return false;
    }
};

inline QListWidget *pageList(const DlgSettings &dialog)
{
    return dialog.findChild<QListWidget *>("lwList");
}

// The last row of that name.
inline void showRow(const DlgSettings &dialog, const QString &name)
{
    QListWidget *list = pageList(dialog);
    for (int row = list->count() - 1; row >= 0; --row) {
        if (list->item(row)->text().trimmed() == name)
            return list->setCurrentRow(row);
    }
    // Ends the program, so no test goes on with the wrong page.
    qFatal("no row %s", qPrintable(name));
}

inline void runSettings(QDialog::DialogCode answer, const std::function<void(DlgSettings &)> &edit,
    int request = DlgSettings::GeneralRequest)
{
    DlgSettings dialog;
    // Runs once the dialog's event loop has started. Capturing by reference works because
    // execAndApply blocks until done() is called.
    QTimer::singleShot(0, &dialog, [&] {
        edit(dialog);
        dialog.done(answer);
    });
    dialog.execAndApply(request);
}

// Among those of the tab that is shown.
template <class Widget>
Widget *control(const DlgSettings &dialog, const char *name)
{
    for (Widget *widget : dialog.findChildren<Widget *>(name)) {
        // Pages share object names, twDst for one, so the first match may sit on a hidden page.
        if (widget->isVisibleTo(&dialog))
            return widget;
    }
    qFatal("no control %s", name);
}
