// The batch window: files, steps, where the results go, and the run. A host shows it in a dialog or in a
// tab; it knows neither. Each page is a widget of its own, and this class joins them. The settings are
// read when it is made and written by saveSettings(). GUI thread.
#pragma once

#include "tools/actions/actionregistry.h"

#include <QWidget>

#include <memory>

class HotFolders;
class SettingsHelper;
struct ConvertSettings;

namespace Ui {
class DlgConvertClass;
}

class DlgConvert : public QWidget {
    Q_OBJECT

public:
    explicit DlgConvert(QWidget *parent = nullptr);
    // Stops a run and waits for its workers.
    ~DlgConvert() override;

    // In place of the files that it had; of folders, their pictures. The script is loaded first.
    void addFiles(const QStringList &paths, const QString &scriptPath = QString());
    void saveSettings();
    // False when nothing runs; else it has asked whether to cancel.
    bool askCancelRun();

    // Edits which formats are offered. The program sets it at its start: the settings' pages stand above the tools.
    inline static void (*editFormats)(QWidget *parent) = nullptr;

signals:
    void rejected(); // the window has done its work
    void titleChangeRequest(const QString &title);
    void browseRequested(const QString &path);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    // dlgconvert.cpp
    void connectInput();
    void connectActions();
    void connectRun();
    void restoreSettings();
    void addPairs(SettingsHelper &helper) const;
    void restoreActions();
    void updateListCount();
    void onActionsChanged();
    void onAdd();
    void onDoubleClicked(const QString &path);
    void onHotFolders();
    bool takesNewFiles() const;
    void onHotFoldersRequested();
    void onContextConvert(bool add);
    void onConvert();
    bool hasPlaceForResults(const ConvertSettings &settings) const;
    bool findArchiveFolder(const QString &input, QString *archive);
    bool startConversion(const QStringList &paths, bool fromHotFolders);
    bool askAndStart(const QStringList &paths, bool fromHotFolders);
    void onRunStarted();
    void onRunFinished();
    void onTabIndexChanged();

    // dlgconvert_scripts.cpp
    void connectScripts();
    void restoreScripts(const SettingsHelper &helper);
    QStringList scriptList() const;
    bool loadScriptFile(const QString &path);
    void putScriptFirst(const QString &path);
    void onLoadScript();
    void onSaveScript();
    void onRemoveScript();
    void onScriptChanged(int index);
    void onExport(); // as a command file

    std::unique_ptr<Ui::DlgConvertClass> ui;
    const std::shared_ptr<ActionRegistry> processList;
    static QList<DlgConvert *> windows; // oldest first
    const std::shared_ptr<HotFolders> hotFolders;
    QString scriptFolder; // with its last "/"
    QString baseTitle;
    bool titleChanged = false;
    bool starting = false;      // a question before a run is open
    QSet<QString> listedInputs; // of the current run, none when it is one of the hot folders
    // The settings of their last run. Nobody may be there to answer the same questions for the next file.
    QVariantList confirmedForHotFolders;
};
