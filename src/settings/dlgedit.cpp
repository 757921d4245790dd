/*
 * Lets the user edit two style sheets side by side, try them and keep them. editCustomStyle()
 * reads the pair from one folder, runs the dialog, and on OK writes both to the user's folder and
 * applies them joined, the system sheet last so that its rules win over equal ones.
 */
#include "settings/dlgedit.h"

#include "core/appsettings.h"
#include "platform/wholefile.h"
#include "settings/dlgsettingspanel.h"
#include "ui_dlgedit.h"
#include "widgets/theme/theme.h"

#include <QTextStream>

static const char sheetName[] = "style_sheet.qss";
static const char systemSheetName[] = "style_sheet_win.qss";

DlgEdit::DlgEdit(QWidget *parent)
    : QDialog(parent)
    , ui(new Ui::DlgEditClass)
{
    ui->setupUi(this);
    connect(ui->buttonBox->button(QDialogButtonBox::Apply), &QPushButton::clicked, this,
        [this] { emit styleChanged(ui->textEdit->toPlainText() + ui->textEdit_2->toPlainText()); });
}

DlgEdit::~DlgEdit() = default;

QPair<QString, QString> DlgEdit::editStyleSheets(const QString &sheet, const QString &systemSheet)
{
    ui->textEdit->setPlainText(sheet);
    ui->textEdit_2->setPlainText(systemSheet);
    // The null pair makes editCustomStyle() stop before it writes.
    if (exec() != Accepted)
        return {};
    return { ui->textEdit->toPlainText(), ui->textEdit_2->toPlainText() };
}

static QString programSheetFolder()
{
    return QCoreApplication::applicationDirPath() + "/UI/";
}

static QString readSheet(const QString &path)
{
    QFile file(path);
    // A file that can't be opened reads as an empty sheet.
    return file.open(QIODevice::ReadOnly | QIODevice::Text) ? QTextStream(&file).readAll() : QString();
}

static void writeSheet(QWidget *parent, const QString &path, const QString &text)
{
    platform::WholeFile file(path, platform::WriteAs::ownFile());
    // commit() is reached just when opening and writing have worked, and a failure of any of the
    // three warns the user.
    if (!file.open(QIODevice::WriteOnly | QIODevice::Text) || file.write(text.toLocal8Bit()) < 0 || !file.commit())
        warnAboutUnsavedFile(parent, path);
}

bool editCustomStyle(QWidget *parent)
{
    const QString userFolder = AppSettings::instance()->userDataFolder();
    // The first sheet decides for both, so a user's sheet is not paired with the program's system
    // sheet.
    const QString source = QFile::exists(userFolder + sheetName) ? userFolder : programSheetFolder();
    const QString sheet = readSheet(source + sheetName);

    QPointer<DlgEdit> dialog = new DlgEdit(parent);
    QObject::connect(dialog, &DlgEdit::styleChanged, dialog, applyCustomSheet);
    const auto [edited, editedSystem]
        = dialog->editStyleSheets(sheet, sheet.isEmpty() ? QString() : readSheet(source + systemSheetName));
    delete dialog;
    if (edited.isEmpty())
        return false;
    // The folder may not exist yet, and writing does not create it here.
    QDir().mkpath(userFolder);
    writeSheet(parent, userFolder + sheetName, edited);
    writeSheet(parent, userFolder + systemSheetName, editedSystem);
    applyCustomSheet(edited + editedSystem);
    return true;
}

#include "moc_dlgedit.cpp"
