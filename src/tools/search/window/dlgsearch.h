// The search for files by name and by conditions, in folders or in the catalog. It stays open beside the browser,
// which owns it and shows what it has found. It deletes itself when it is closed.
#pragma once

#include "core/settingshelper.h"
#include "tools/search/window/searchlist.h"
#include "widgets/diskanswer.h"

#include <QDialog>
#include <QTimer>

namespace Ui {
class DlgSearchClass;
}
class QVBoxLayout;
class SearchField;
class SearchProcess;
struct SearchOptions;

class DlgSearch : public QDialog {
    Q_OBJECT

public:
    explicit DlgSearch(QWidget *parent = nullptr);
    ~DlgSearch() override;

    // Shows the dialog for a folder; a text without "/" is a name to look for.
    void execSearch(const QString &path);
    // Comes to the front, ready for the next search unless one is running. What is empty stays as it is.
    void askAgain(const QString &name, const QString &folder);

signals:
    // Native paths, when the user wants to see them in the browser.
    void resultChanged(const QStringList &list);

private slots:
    void onAdd();
    void onClearAll();
    void onHistoryAdd();
    void onSave();
    void onHistoryRemove();
    void onHistoryChanged(int index);
    void onApply();
    void onPathnameChanged(const QString &path);
    void onFilenameFound(const QStringList &paths);
    void onFinished();

private:
    void connectControls();
    QString criteriaText() const;
    void applyCriteriaText(const QString &text, bool onlyConditions);
    bool applyOption(const QString &key, const QString &value);
    SearchField *addFieldRow(const QString &key);
    QList<SearchField *> fields() const;
    void removeFields();
    void updateButtons();
    void fillPresets(const QString &current);
    void tellIfNotSaved(bool saved);
    SearchOptions options() const;
    QString errorIn(const SearchOptions &options) const;
    void listFound();
    void showCriteria();
    void browse();
    void saveSettings();

    const std::unique_ptr<Ui::DlgSearchClass> ui;
    SettingsHelper helper{ "Search" };
    SearchList presets;
    QVBoxLayout *rows = nullptr;
    std::unique_ptr<SearchProcess, LeaveBehind> search; // only while it runs
    int foundCount = 0;
    QStringList unlisted; // found since the list was last filled
    QTimer listTimer;
};
