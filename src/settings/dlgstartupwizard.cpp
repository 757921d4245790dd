/*
 * Asks for the first choices of the user and writes them into the settings. The constructor fills
 * the form and lets language and theme take effect at once, so that each choice can be seen in the
 * dialog itself. accept() keeps the dialog open until the chosen places pass their check. After
 * confirmation execAndApply() first writes the places, then opens the settings anew and stores the
 * rest there.
 */
#include "settings/dlgstartupwizard.h"

#include "core/appsettings.h"
#include "core/product.h"
#include "core/settingshelper.h"
#include "settings/shellintegration.h"
#include "ui_dlgstartupwizard.h"
#include "widgets/theme/theme.h"

DlgStartupWizard::DlgStartupWizard(QWidget *parent)
    : QDialog(parent)
    , ui(new Ui::DlgStartupWizard)
{
    // The main window, which otherwise sees to these two, does not exist yet.
    applyTheme(Theme::Default);
    setWindowIcon(QIcon(":/lumora/Resources/vistoria.png"));
    ui->setupUi(this);
    ui->cbLogs->hide(); // the program sends none
    ui->cbUpdate->setCurrentIndex(1);
    for (QWidget *widget : std::initializer_list<QWidget *>{ ui->label_3, ui->cbUpdate })
        widget->setVisible(!product::address(product::UpdateServer).isEmpty());
    ui->cbLanguage->fillLanguages(QString());
    // Called by hand, because the connections follow below.
    onLanguageChanged(QString());

    connect(ui->cbLanguage, &LanguageComboBox::languageChanged, this, &DlgStartupWizard::onLanguageChanged);
    connect(ui->cbTheme, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] { applyTheme(chosenTheme()); });
    connect(ui->pbAssos, &QPushButton::clicked, this, [this] { chooseFileAssociations(this); });
    restoreDialogSize(this, {});
}

DlgStartupWizard::~DlgStartupWizard() = default;

int DlgStartupWizard::chosenTheme() const
{
    // In the order of cbTheme's items, whose index picks the value: index 2 gives Theme::Dark.
    static const int themes[] = { Theme::Default, Theme::Light, Theme::Dark, Theme::Black };
    return themes[ui->cbTheme->currentIndex()];
}

void DlgStartupWizard::onLanguageChanged(const QString &code)
{
    QCoreApplication::removeTranslator(&translator);
    // An empty code stands for the system's language. With de_DE this is "lumora_de_DE.qm", and
    // QTranslator falls back to shorter names such as "lumora_de.qm".
    const QString file = QString("lumora_%1.qm").arg(code.isEmpty() ? QLocale::system().name() : code);
    if (code != "en" && translator.load(file, QCoreApplication::applicationDirPath() + "/language"))
        QCoreApplication::installTranslator(&translator);
    // Runs without a translator too, which brings the texts back to English.
    ui->retranslateUi(this);
    ui->locations->retranslate();
}

void DlgStartupWizard::accept()
{
    if (ui->locations->confirmWritable())
        QDialog::accept();
}

void DlgStartupWizard::execAndApply()
{
    if (exec() != Accepted)
        return;
    if (ui->cbBrowseMenu->isChecked())
        addBrowseWithVerbs();

    // An instance from before would stay with the store that it found then.
    AppSettings::destroyInstance();
    AppSettings::writeLocations(ui->locations->locations());

    QSettings &settings = AppSettings::instance()->settings();
    settings.setValue("Start/checkFreq", ui->cbUpdate->currentIndex());
    settings.setValue("Start/language", ui->cbLanguage->currentLanguage());
    settings.setValue("General/useAnonymousLogs", ui->cbLogs->isChecked());
    settings.setValue("Start/style", chosenTheme());
    settings.sync();
}

#include "moc_dlgstartupwizard.cpp"
