// The dialog of the very first start: language, theme and the places of the program's files.
// main() runs it before the settings are opened.
#pragma once

#include <QDialog>
#include <QTranslator>

#include <memory>

namespace Ui {
class DlgStartupWizard;
}

class DlgStartupWizard : public QDialog {
    Q_OBJECT

public:
    explicit DlgStartupWizard(QWidget *parent = nullptr);
    ~DlgStartupWizard() override;

    // Writes nothing unless the user confirms. AppSettings::instance() is a new object afterwards.
    void execAndApply();

public slots:
    void accept() override;

private slots:
    void onLanguageChanged(const QString &code);

private:
    int chosenTheme() const;

    std::unique_ptr<Ui::DlgStartupWizard> ui;
    QTranslator translator;
};
