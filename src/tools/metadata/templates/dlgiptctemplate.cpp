#include "tools/metadata/templates/dlgiptctemplate.h"

#include "core/appsettings.h"
#include "ui_dlgiptctemplate.h"
#include "views/files/filenamevalidator.h"
#include "widgets/diskanswer.h"
#include "widgets/filedialogs.h"

#include <QFileDialog>
#include <QPushButton>

static QStringList suffixes(bool xmp)
{
    return xmp ? QStringList{ ".xmp", ".lxmp" } : QStringList{ ".iptc" };
}

static QString withSuffix(const QString &path, bool xmp)
{
    for (const QString &suffix : suffixes(xmp)) {
        if (path.endsWith(suffix, Qt::CaseInsensitive))
            return path;
    }
    return path + suffixes(xmp).first();
}

static QString askFile(QWidget *parent, const QString &folder, bool saving, bool xmp)
{
    const QString title = xmp ? DlgIptcTemplate::tr("XMP file") : DlgIptcTemplate::tr("IPTC file");
    const QString filter = xmp ? "(*.xmp *.lxmp)" : "(*.iptc)";
    if (!saving)
        return chooseOpenFile(parent, title, folder, filter);
    // The question about replacing is put once the name is complete.
    const QString path = QFileDialog::getSaveFileName(
        parent, title, answeringPlace(folder), filter, nullptr, QFileDialog::DontConfirmOverwrite);
    return path.isEmpty() ? path : withSuffix(path, xmp);
}

DlgIptcTemplate::DlgIptcTemplate(QWidget *parent, const QString &folder, bool saving, bool xmp)
    : QDialog(parent)
    , ui(new Ui::DlgIptcTemplate)
    , folder(folder)
    , saving(saving)
    , xmp(xmp)
{
    ui->setupUi(this);
    ui->comboBox->setEditable(saving);
    ui->comboBox->addItems(listTemplateFiles(folder, xmp));
    connect(ui->toolButton, &QToolButton::clicked, this, &DlgIptcTemplate::onBrowse);
    connect(ui->comboBox, &QComboBox::currentTextChanged, this, &DlgIptcTemplate::onNameChanged);
    if (saving)
        ui->comboBox->setValidator(new FilenameValidator(true, folder, this));
    onNameChanged(ui->comboBox->currentText());
}

DlgIptcTemplate::~DlgIptcTemplate() = default;

void DlgIptcTemplate::onNameChanged(const QString &name)
{
    // A hidden file would never be listed again.
    ui->buttonBox->button(QDialogButtonBox::Ok)->setEnabled(!name.trimmed().isEmpty() && !name.startsWith('.'));
}

void DlgIptcTemplate::onBrowse()
{
    const QPointer<DlgIptcTemplate> alive = this;
    const QString path = askFile(this, folder, saving, xmp);
    if (!alive || path.isEmpty())
        return;
    chosenPath = path;
    accept();
}

QString DlgIptcTemplate::resultPath() const
{
    return chosenPath.isEmpty() ? folder + withSuffix(ui->comboBox->currentText(), xmp) : chosenPath;
}

QString DlgIptcTemplate::getTemplate(QWidget *parent, const QString &folder, bool saving, bool *merge, bool xmp)
{
    if (!saving && listTemplateFiles(folder, xmp).isEmpty())
        return askFile(parent, folder, saving, xmp);

    const QString mergeKey = "Iptc/template_merge";
    const QPointer<DlgIptcTemplate> dialog = new DlgIptcTemplate(parent, folder, saving, xmp);
    QCheckBox *mergeBox = dialog->ui->cbMerge;
    mergeBox->setVisible(merge);
    mergeBox->setChecked(AppSettings::instance()->settings().value(mergeKey, false).toBool());

    QString path;
    if (dialog->exec() == Accepted && dialog) {
        path = dialog->resultPath();
        AppSettings::instance()->settings().setValue(mergeKey, mergeBox->isChecked());
        if (merge)
            *merge = mergeBox->isChecked();
    }
    delete dialog.data();
    return path;
}

std::pair<QString, QString> chooseMetadataTemplate(QWidget *parent, bool xmp)
{
    const QString path
        = DlgIptcTemplate::getTemplate(parent, AppSettings::instance()->userDataFolder(), false, nullptr, xmp);
    return { QFileInfo(path).completeBaseName(), path };
}

QStringList listTemplateFiles(const QString &folder, bool xmp)
{
    QStringList patterns = suffixes(xmp);
    for (QString &pattern : patterns)
        pattern.prepend('*');
    return QDir(folder).entryList(patterns, QDir::Files);
}

#include "moc_dlgiptctemplate.cpp"
