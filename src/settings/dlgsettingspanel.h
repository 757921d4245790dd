// The base of every page of the settings dialog, which owns it. The first item of a page's layout is a
// QTabWidget, and each tab becomes a row of the dialog's list. GUI thread.
#pragma once

#include <QPixmap>
#include <QWidget>

class MyThumbSettings;
class ViewSettings;

class DlgSettingsPanel : public QWidget {
    Q_OBJECT

public:
    using QWidget::QWidget;

    virtual QString title() const;
    virtual QPixmap icon() const;
    // The tab of this page that answers the request, or -1.
    virtual int tabForRequest(int request);
    virtual void load() = 0;
    virtual void store() = 0;

    // With another theme, the live records have other colours.
    virtual void reloadThemeColors() {}

    // Asks for a folder, starting at the given one. The answer ends with "/".
    static bool chooseFolder(QWidget *parent, QString &pathname);

    bool loaded = false; // set by the dialog; only loaded pages are stored

signals:
    void settingsChanged(const ViewSettings &settings);
    void settingsChanged(const MyThumbSettings &settings);
    void tabSettingsChanged(int max_char, bool in_char, bool close_button, int show_thumb);
    void thumbnailsMustBeRefreshed(int);
    void filesUpdateRequested();
    void settingsRequested(int panel);
    void themeChanged();

protected slots:
    // A widget with a live preview has changed.
    virtual void onWidgetChanged();

    bool getFolder(QString &pathname);
};

void showRestartNotice();
void warnAboutUnsavedFile(QWidget *parent, const QString &path);
