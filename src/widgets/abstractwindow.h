// What the main window may ask of a page in one of its tabs. The main window owns the pages.
#pragma once

#include <QIcon>
#include <QMainWindow>

class MainMenu;

class AbstractWindow : public QMainWindow {
    Q_OBJECT

public:
    explicit AbstractWindow(QWidget *parent = nullptr);

    virtual QMenuBar *menuBar() const = 0;
    virtual QList<QToolBar *> toolBars() const = 0;
    virtual QIcon icon() const = 0;
    // Shown when the tabs carry icons rather than thumbnails.
    virtual QIcon tabIcon() const { return icon(); }
    // For the main window's title bar; the tab's own text comes from title().
    virtual QString tabTitle() const { return title(); }
    virtual QString title() const = 0;
    virtual QString currentFilename() const = 0;
    // The page comes to the front or goes behind; its floating tool bars and docks follow it.
    virtual void changeVisibility(bool active);
    // Tool bars and docks that are hidden only with their page are open.
    static bool isOpen(const QWidget *bar);
    // QMainWindow's saveState() and restoreState() know nothing of that.
    QByteArray saveBars() const;
    bool restoreBars(const QByteArray &state);
    virtual void setFullScreenMode(bool on) = 0;

public slots:
    void closeView();

signals:
    void closeRequested(AbstractWindow *page);
    void quitRequested();
    void titleChanged(const QString &title);

protected:
    MainMenu *menu = nullptr; // set by the subclass
    // Which bars are to be shown outside full-screen mode.
    bool menuBarVisible = true;
    bool toolBarsVisible = true;
    bool statusBarVisible = true;

protected slots:
    void onToolBarVisibilityChanged(bool visible);

private:
    bool inFront = true;
};
