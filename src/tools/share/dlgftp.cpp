#include "tools/share/dlgftp.h"

#include "core/appsettings.h"
#include "core/displaytext.h"
#include "core/icons.h"
#include "core/pathparts.h"
#include "core/settingshelper.h"
#include "tools/share/ftpupload.h"
#include "ui_dlgftp.h"
#include "widgets/dlghistorylist.h"
#include "widgets/notice.h"

#include <QMessageBox>
#include <QPointer>
#include <QPushButton>
#include <QUrl>

DlgFtp::DlgFtp(QWidget *parent, const PictureSources &pictures)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgFtpClass>())
    , skipButton(new QPushButton(tr("Skip")))
{
    for (const PictureSource &picture : pictures)
        files.append({ picture, fileNameOfPath(picture.path) });
    FtpUpload::nameApart(files);
    ui->setupUi(this);
    skipButton->setToolTip(tr("Goes on without this file and others that the server has already"));
    ui->buttonBox->addButton(skipButton, QDialogButtonBox::ActionRole);
    skipButton->hide(); // which the box has shown
    connect(skipButton, &QPushButton::clicked, this, &DlgFtp::onSkip);
    ui->tbSave->setIcon(namedIcon("cmd_save.png"));
    ui->tbDel->setIcon(namedIcon("cmd_delete.png"));
    ui->tbDel->setEnabled(false);
    ui->pbBack->hide();
    for (QWidget *size : { ui->sbWidth, ui->sbHeight })
        connect(ui->cbResize, &QCheckBox::toggled, size, &QWidget::setEnabled);
    connect(ui->cbName, QOverload<int>::of(&QComboBox::currentIndexChanged), this, &DlgFtp::onComboChanged);
    connect(ui->cbName, QOverload<int>::of(&QComboBox::activated), this, &DlgFtp::onComboChanged); // the same again
    connect(ui->leHost, &QLineEdit::editingFinished, this, &DlgFtp::onHostEdited);
    connect(ui->tbSave, &QToolButton::clicked, this, &DlgFtp::onSave);
    connect(ui->tbDel, &QToolButton::clicked, this, &DlgFtp::onDel);
    connect(ui->pbBack, &QPushButton::clicked, this, &DlgFtp::onBack);
    connect(ui->buttonBox, &QDialogButtonBox::rejected, this, &DlgFtp::reject);
    loadProfiles();
}

DlgFtp::~DlgFtp() = default;

void DlgFtp::execForFiles(QWidget *parent, const PictureSources &pictures)
{
    const QPointer<DlgFtp> dialog = new DlgFtp(parent, pictures);
    connect(dialog->ui->buttonBox, &QDialogButtonBox::accepted, dialog, &DlgFtp::onOk);
    dialog->setState(Idle);
    dialog->exec();
    delete dialog;
}

bool DlgFtp::execSettings(QWidget *parent)
{
    const QPointer<DlgFtp> dialog = new DlgFtp(parent, {});
    connect(dialog->ui->buttonBox, &QDialogButtonBox::accepted, dialog, &DlgFtp::acceptSettings);
    for (QWidget *widget : std::initializer_list<QWidget *>{ dialog->ui->cbResize, dialog->ui->wSize })
        widget->hide();
    const bool accepted = dialog->exec() == Accepted;
    delete dialog;
    return accepted;
}

// ---- The profiles ----

void DlgFtp::loadProfiles()
{
    const SettingsHelper helper("FTP");
    restoreDialogSize(this, helper.settings().value("geometry").toByteArray());
    profiles = readFtpProfiles(helper.settings());
    for (const FtpProfile &profile : qAsConst(profiles))
        ui->cbName->addItem(profile.name);
    const int index = ui->cbName->findText(
        helper.settings().value("default").toString(), Qt::MatchFixedString | Qt::MatchCaseSensitive);
    ui->cbName->setCurrentIndex(qMax(index, profiles.isEmpty() ? -1 : 0));
}

void DlgFtp::saveProfiles() const
{
    const SettingsHelper helper("FTP");
    helper.settings().setValue("geometry", saveGeometry());
    writeFtpProfiles(helper.settings(), profiles);
    helper.settings().setValue("default", ui->cbName->currentText());
}

FtpProfile DlgFtp::profileFromFields() const
{
    FtpProfile profile;
    profile.name = ui->cbName->currentText();
    profile.host = ui->leHost->text().trimmed();
    profile.user = ui->leUser->text();
    profile.password = ui->lePasswd->text();
    profile.port = ui->sbPort->value();
    profile.directory = ui->lePath->text();
    profile.overwrite = ui->cbOverwrite->isChecked();
    profile.passive = ui->cbPassive->isChecked();
    profile.resize = ui->cbResize->isChecked();
    profile.width = ui->sbWidth->value();
    profile.height = ui->sbHeight->value();
    return profile;
}

void DlgFtp::onComboChanged(int index)
{
    ui->tbDel->setEnabled(index >= 0);
    if (index < 0 || index >= profiles.size())
        return;
    const FtpProfile &profile = profiles[index];
    ui->leHost->setText(profile.host);
    ui->leUser->setText(profile.user);
    ui->lePasswd->setText(profile.password);
    ui->sbPort->setValue(profile.port);
    ui->lePath->setText(profile.directory);
    ui->cbOverwrite->setChecked(profile.overwrite);
    ui->cbPassive->setChecked(profile.passive);
    ui->cbResize->setChecked(profile.resize);
    ui->sbWidth->setValue(profile.width);
    ui->sbHeight->setValue(profile.height);
}

// What a pasted "ftp://ann@server:2121/photos" says besides the host goes to its own fields.
void DlgFtp::onHostEdited()
{
    const QString typed = ui->leHost->text().trimmed(), scheme = typed.contains("://") ? QString() : "ftp://";
    const QUrl address(scheme + typed);
    const QString host = address.toString(
        QUrl::RemoveUserInfo | QUrl::RemovePort | QUrl::RemovePath | QUrl::RemoveQuery | QUrl::RemoveFragment);
    if (!ui->leHost->isModified() || address.host().isEmpty())
        return;
    ui->leHost->setText(host.mid(scheme.size()));
    if (address.port() > 0)
        ui->sbPort->setValue(address.port());
    if (!address.userName().isEmpty())
        ui->leUser->setText(address.userName());
    if (!address.password().isEmpty())
        ui->lePasswd->setText(address.password());
    if (address.path().size() > 1)
        ui->lePath->setText(address.path().mid(1)); // counted from the user's folder, too
}

void DlgFtp::onSave()
{
    QStringList names;
    for (const FtpProfile &profile : qAsConst(profiles))
        names.append(profile.name);
    const QPointer<DlgFtp> alive = this;
    const QString name = DlgHistoryList::askName(this, names);
    if (!alive || name.isEmpty())
        return;

    int index = names.indexOf(name);
    const QSignalBlocker quiet(ui->cbName);
    if (index < 0) {
        index = 0;
        profiles.prepend(FtpProfile());
        ui->cbName->insertItem(index, name);
    }
    ui->cbName->setCurrentIndex(index);
    profiles[index] = profileFromFields();
    ui->tbDel->setEnabled(true);
}

void DlgFtp::acceptSettings()
{
    const QPointer<DlgFtp> alive = this;
    if (ui->cbName->currentIndex() >= 0)
        profiles[ui->cbName->currentIndex()] = profileFromFields();
    else if (!profileFromFields().hostName().isEmpty())
        onSave(); // asks for a name
    if (alive && (ui->cbName->currentIndex() >= 0 || profileFromFields().hostName().isEmpty()))
        accept();
}

void DlgFtp::onDel()
{
    const int index = ui->cbName->currentIndex();
    if (index < 0)
        return;
    profiles.remove(index);
    ui->cbName->removeItem(index);
}

// ---- The upload ----

void DlgFtp::setState(State newState)
{
    state = newState;
    const QString texts[] = { tr("Upload"), tr("Abort"), tr("Retry") };
    ui->buttonBox->button(QDialogButtonBox::Ok)->setText(texts[state]);
    ui->pbBack->setVisible(state != Uploading && ui->stackedWidget->currentIndex() == 1);
    skipButton->setVisible(state == Interrupted && upload->hasStoppedAtFile());
}

void DlgFtp::onOk()
{
    if (state == Uploading) {
        upload->abort();
        return;
    }
    if (profileFromFields().hostName().isEmpty())
        return showMessage(this, tr("FTP"), tr("Enter the server under \"Remote host\"."), QMessageBox::Information);
    if (state == Idle)
        next = 0;
    start();
}

void DlgFtp::onSkip()
{
    ++next;
    start(FtpUpload::Existing::IsSkipped);
}

void DlgFtp::start(FtpUpload::Existing existing)
{
    const FtpProfile profile = profileFromFields();
    if (!profile.hasSameTarget(std::exchange(target, profile))) {
        for (FtpUpload::File &file : files)
            file.isOurs = false;
    }
    const QVector<FtpUpload::File> queue = files.mid(next);
    ui->stackedWidget->setCurrentIndex(1);
    ui->lwLog->clear();
    ui->pb1->setValue(0);
    ui->pb2->setRange(0, qMax(1, queue.size()));
    ui->pb2->setValue(0);
    setState(Uploading);
    addLogLine(tr("## Upload started at %1").arg(QDateTime::currentDateTime().toString()));

    problems.clear();
    upload.reset(new FtpUpload(profile, queue, existing));
    listener = std::make_unique<QObject>();
    connect(upload.get(), &FtpUpload::stateChanged, listener.get(), [this](const QString &text) { addLogLine(text); });
    connect(upload.get(), &FtpUpload::fileStarted, listener.get(), [this](int index) {
        fileLine = addLogLine(files[next + index].remoteName);
        markFile(tr("Uploading..."), "label0.png");
        ui->pb1->setValue(0);
        ui->pb2->setValue(index);
    });
    connect(upload.get(), &FtpUpload::transferred, listener.get(),
        [this](qint64 bytes, qint64 total) { ui->pb1->setValue(total > 0 ? int(bytes * 100 / total) : 100); });
    connect(upload.get(), &FtpUpload::fileSent, listener.get(), [this](int index) {
        files[next + index].isOurs = true;
        markFile(tr("Uploaded"), "label3.png");
        fileLine = nullptr;
        ui->pb1->setValue(100);
        ui->pb2->setValue(index + 1);
    });
    connect(upload.get(), &FtpUpload::problem, listener.get(), [this](const QString &text) {
        endFile();
        addLogLine(text, "label1.png");
        problems.append(text);
    });
    connect(upload.get(), &FtpUpload::finished, listener.get(), [this] { onUploadFinished(); });
    upload->start();
}

void DlgFtp::onUploadFinished()
{
    next += upload->handledFiles();
    if (upload->hasBrokenOff())
        files[next].isOurs = true;
    setState(next == files.size() ? Idle : Interrupted);
    endLog();
    if (problems.isEmpty())
        return;
    showMessage(this, tr("FTP"), firstNames(problems), QMessageBox::Information);
}

void DlgFtp::onBack()
{
    ui->stackedWidget->setCurrentIndex(0);
    setState(Idle);
}

void DlgFtp::done(int result)
{
    if (state == Uploading) {
        listener.reset();
        upload->abort();
        endLog();
    }
    saveProfiles();
    QDialog::done(result);
}

QListWidgetItem *DlgFtp::addLogLine(const QString &text, const QString &icon)
{
    auto *line = new QListWidgetItem(icon.isEmpty() ? QIcon() : namedIcon(icon), text, ui->lwLog);
    line->setData(Qt::UserRole, text);
    ui->lwLog->setCurrentItem(line);
    return line;
}

void DlgFtp::markFile(const QString &status, const QString &icon)
{
    fileLine->setText(fileLine->data(Qt::UserRole).toString() + " : " + status);
    fileLine->setIcon(namedIcon(icon));
}

// Without a success.
void DlgFtp::endFile()
{
    if (fileLine)
        markFile(tr("Upload canceled"), "label1.png");
    fileLine = nullptr;
}

void DlgFtp::endLog()
{
    endFile();
    addLogLine(tr("## Upload finished at %1").arg(QDateTime::currentDateTime().toString()));

    QFile file(AppSettings::instance()->userDataFolder() + "lumora_ftp_log.txt");
    if (!file.open(QIODevice::Append | QIODevice::Text))
        return;
    for (int i = 0; i < ui->lwLog->count(); ++i)
        file.write(ui->lwLog->item(i)->text().toUtf8() + '\n');
    file.write("\n\n\n");
}

#include "moc_dlgftp.cpp"
