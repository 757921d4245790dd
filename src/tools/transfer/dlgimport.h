// "Import and sort": brings the photos of a memory card or folder into dated folders, under new names and with
// keywords. It stays open, so that one card follows another. Made for one run. GUI thread.
#pragma once

#include "core/metadataupdateoptions.h"

#include <QDialog>

#include <memory>

class QLabel;
class QLineEdit;
class QToolButton;
class SettingsHelper;
struct ImportRules;

namespace Ui {
class DlgImport;
}

class DlgImport : public QDialog {
    Q_OBJECT

public:
    explicit DlgImport(QWidget *parent = nullptr);
    ~DlgImport() override;

    void execImport();

private:
    void addPairs(SettingsHelper &helper);
    void restoreSettings();
    void saveSettings();
    void setupMenus();
    void fillTemplateCombo(const QString &name);
    QString templatePath() const;
    ImportRules rules() const;
    bool checkFolders();
    bool checkName();
    void onApply();
    void onFinished();
    void onSubfolderChanged();
    void onSubfolderChanged2();
    void onEditIPTC();

    const std::unique_ptr<Ui::DlgImport> ui;
    MetadataUpdateOptions options;
    int sort = 0; // an ImportRules::Sort
};
