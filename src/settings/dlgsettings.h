// The settings dialog. Every tab of every page is a row of its list; a page is built when it is first
// needed. Made for one run: connect its signals, then call execAndApply(). GUI thread.
#pragma once

#include <QDialog>
#include <QVector>

#include <memory>

class DlgSettingsPanel;
class MyThumbSettings;
class QListWidgetItem;
class ViewSettings;

namespace Ui {
class DlgSettingsClass;
}

class DlgSettings : public QDialog {
    Q_OBJECT

public:
    // Which page is shown first.
    enum Request {
        ViewerRequest,
        BrowserRequest,
        ViewerToolBarRequest,
        BrowserToolBarRequest,
        TabsRequest,
        AutoCorrectRequest,
        CatalogRequest,
        GeneralRequest,
    };

    explicit DlgSettings(QWidget *parent = nullptr);
    ~DlgSettings() override;

    // True when the user confirmed, and everything has been applied and written.
    bool execAndApply(int request);
    // The user knows that the last confirmed settings could not be written.
    static bool hasToldOfUnsavedSettings();

    bool eventFilter(QObject *watched, QEvent *event) override;

signals:
    // While the dialog is open these may carry a preview; the live records follow when it closes.
    void settingsChanged(const ViewSettings &settings);
    void settingsChanged(const MyThumbSettings &settings);
    // Pictures are read otherwise from now on.
    void loadOptionsChanged();
    void tabSettingsChanged(int max_char, bool in_char, bool close_button, int show_thumb);
    void thumbnailsMustBeRefreshed(int);
    void filesUpdateRequested();

private slots:
    void onSettingsRequested(int panel);
    void onSelectionChanged();
    void onFilter(const QString &text);

private:
    void fillList();
    DlgSettingsPanel *page(int index);
    QVector<DlgSettingsPanel *> loadedPages() const;
    void reloadThemeColors();
    int rowForRequest(int request);
    bool matchesFilter(const QListWidgetItem *row, const QString &text);
    void saveRecords();

    std::unique_ptr<Ui::DlgSettingsClass> ui;
    QVector<DlgSettingsPanel *> pages; // null until built
    int openingRequest = GeneralRequest;
    bool themeWasChosen = false;
};
