#include "tools/share/dlgupload.h"

#include "core/extensions.h"
#include "core/settingshelper.h"
#include "tools/share/copytosend.h"
#include "tools/share/flickr.h"
#include "tools/share/password.h"
#include "tools/share/webuploader.h"
#include "ui_dlgupload.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QDesktopServices>
#include <QDir>
#include <QMessageBox>
#include <QPushButton>
#include <QStandardItemModel>

namespace {

struct Service {
    const char *name;
    product::Address server;
    std::unique_ptr<WebUploader> (*make)();
};

template <typename Uploader>
std::unique_ptr<WebUploader> make()
{
    return std::make_unique<Uploader>();
}

const Service services[] = {
    { "Imgur", product::ImgurServer, make<ImgurUploader> },
    { "ImageShack", product::ImageShackServer, make<ImageShackUploader> },
    { "GlowFoto", product::GlowFotoServer, make<GlowFotoUploader> },
    { "TwitPic", product::TwitPicServer, make<TwitPicUploader> },
};

// Stands in the list after the others, where it has an address.
constexpr int photoService = 4;
constexpr int firstWithAccount = 3;

} // namespace

DlgUpload::DlgUpload(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgUploadClass>())
{
    ui->setupUi(this);
    offerServices();
    connect(ui->buttonBox, &QDialogButtonBox::rejected, this, &DlgUpload::reject);
    connect(ui->buttonBox, &QDialogButtonBox::accepted, this, &DlgUpload::upload);
    connect(ui->tbThumbLink, &QToolButton::clicked, this, [this] { openLink(ui->leThumbLink->text()); });
    connect(ui->tbImageLink, &QToolButton::clicked, this, [this] { openLink(ui->leImageLink->text()); });
    connect(ui->cbService, QOverload<int>::of(&QComboBox::currentIndexChanged), this, &DlgUpload::onServiceChanged);
    connect(ui->tbNewUser, &QToolButton::clicked, this, [this] { ensureFlickr()->getFrob(); });
    setUploading(false);
}

DlgUpload::~DlgUpload() = default;

void DlgUpload::execFor(const PictureSource &source)
{
    picture = source;
    loadChoices();
    onServiceChanged();
    const QPointer<DlgUpload> alive = this;
    exec();
    if (!alive)
        return;
    cancelUpload();
    saveChoices();
}

// ---- The choices ----

// The places in the list are stored, so those without a host stay, greyed out.
void DlgUpload::offerServices()
{
    auto *model = qobject_cast<QStandardItemModel *>(ui->cbService->model());
    for (const Service &service : services) {
        ui->cbService->addItem(service.name);
        model->item(model->rowCount() - 1)->setEnabled(!product::address(service.server).isEmpty());
    }
    if (!product::address(product::PhotoServer).isEmpty())
        ui->cbService->addItem("Flickr");
}

void DlgUpload::loadChoices()
{
    const SettingsHelper helper("WebUpload");
    const QSettings &settings = helper.settings();
    restoreDialogSize(this, settings.value("geometry").toByteArray());
    ui->gbResize->setChecked(settings.value("resize").toBool());
    ui->sbWidth->setValue(settings.value("width", ui->sbWidth->value()).toInt());
    ui->sbHeight->setValue(settings.value("height", ui->sbHeight->value()).toInt());
    ui->leUsername->setText(settings.value("user").toString());
    ui->lePassword->setText(decryptPassword(settings.value("passw").toString()));
    const QVariantMap accounts = settings.value("flickr").toMap();
    for (auto account = accounts.begin(); account != accounts.end(); ++account)
        ui->cbUser->addItem(account.key(), decryptPassword(account.value().toString()));

    const auto *model = ui->cbService->model();
    const auto isOffered = [=](int index) { return bool(model->flags(model->index(index, 0)) & Qt::ItemIsEnabled); };
    const int last = ui->cbService->count() - 1;
    int index = qBound(0, settings.value("index").toInt(), last);
    if (!isOffered(index)) {
        for (index = 0; index < last && !isOffered(index);)
            ++index;
    }
    ui->cbService->setCurrentIndex(index);
}

void DlgUpload::saveChoices() const
{
    const SettingsHelper helper("WebUpload");
    QSettings &settings = helper.settings();
    settings.setValue("geometry", saveGeometry());
    settings.setValue("resize", ui->gbResize->isChecked());
    settings.setValue("width", ui->sbWidth->value());
    settings.setValue("height", ui->sbHeight->value());
    settings.setValue("index", service());
    settings.setValue("user", ui->leUsername->text());
    settings.setValue("passw", encryptPassword(ui->lePassword->text()));
    QVariantMap accounts;
    for (int i = 0; i < ui->cbUser->count(); ++i)
        accounts[ui->cbUser->itemText(i)] = encryptPassword(ui->cbUser->itemData(i).toString());
    settings.setValue("flickr", accounts);
}

int DlgUpload::service() const
{
    return ui->cbService->currentIndex();
}

void DlgUpload::onServiceChanged()
{
    const bool isPhotoService = service() == photoService;
    ui->stackedWidget->setEnabled(service() >= firstWithAccount);
    ui->stackedWidget->setCurrentIndex(isPhotoService);
    ui->buttonBox->button(QDialogButtonBox::Ok)->setEnabled(!isPhotoService || ui->cbUser->currentIndex() >= 0);
    ui->lInfo->setVisible(!isPhotoService);
}

// ---- The upload ----

void DlgUpload::upload()
{
    if (uploader)
        return cancelUpload();
    ui->leThumbLink->clear();
    ui->leImageLink->clear();
    ui->tbThumbLink->setEnabled(false);
    ui->tbImageLink->setEnabled(false);
    const QPointer<DlgUpload> alive = this;
    const QString file = fileToSend();
    if (!alive || file.isEmpty())
        return;

    setUploading(true);
    if (service() == photoService) {
        // This upload can't be cancelled.
        ui->buttonBox->button(QDialogButtonBox::Ok)->setEnabled(false);
        ensureFlickr()->setToken(ui->cbUser->currentData().toString());
        flickr->upload(QFileInfo(picture.path).fileName(), file);
        return;
    }
    uploader = services[service()].make();
    connect(uploader.get(), &WebUploader::done, this, &DlgUpload::onFinished);
    connect(uploader.get(), &WebUploader::uploadProgress, this, &DlgUpload::showProgress);
    uploader->uploadImage(file, ui->leUsername->text(), ui->lePassword->text());
}

// The hosts take these formats only. Empty after a failure, of which the user has been told.
QString DlgUpload::fileToSend()
{
    const bool resizes = ui->gbResize->isChecked();
    const QString &path = picture.path;
    if (!resizes && hasExtension(path, { "jpg", "jpeg", "gif", "png" }))
        return path;
    const auto copy = std::make_shared<QTemporaryFile>(QDir::tempPath() + "/lumora_XXXXXX.png");
    const QSize box = resizes ? QSize(ui->sbWidth->value(), ui->sbHeight->value()) : QSize();
    const QPointer<DlgUpload> alive = this;
    const auto result = askDiskForMany(tr("Preparing the image..."),
        [copy, box, source = picture](LongWork &) { return writeCopyToSend(source, box, "png", false, *copy); });
    if (!alive || !result)
        return QString();
    if (result != CopyResult::Written) {
        showMessage(this, tr("Upload"),
            result == CopyResult::NotLoaded ? tr("Unable to load image file...") : tr("Unable to upload image file..."),
            QMessageBox::Information);
        return QString();
    }
    converted = copy;
    return copy->fileName();
}

void DlgUpload::setUploading(bool uploading)
{
    ui->buttonBox->button(QDialogButtonBox::Ok)->setText(uploading ? tr("Cancel") : tr("Upload"));
    ui->progressBar->setRange(0, uploading ? 0 : 100);
    ui->progressBar->reset();
}

// Once all is sent, the host may still take its time.
void DlgUpload::showProgress(int percent)
{
    ui->progressBar->setRange(0, percent < 0 || percent == 100 ? 0 : 100);
    ui->progressBar->setValue(percent);
}

void DlgUpload::cancelUpload()
{
    if (!uploader)
        return;
    uploader.reset();
    setUploading(false);
}

void DlgUpload::onFinished(const QString &thumbnailLink, const QString &imageLink)
{
    if (thumbnailLink.isEmpty() && imageLink.isEmpty()) {
        // The button keeps its "Cancel", which clears the failed upload away.
        showProgress(0);
        showMessage(this, tr("Upload"), tr("Unable to upload image file..."), QMessageBox::Information);
        return;
    }
    uploader.release()->deleteLater(); // it is calling us
    setUploading(false);
    ui->leThumbLink->setText(thumbnailLink);
    ui->leImageLink->setText(imageLink);
    ui->tbThumbLink->setEnabled(!thumbnailLink.isEmpty());
    ui->tbImageLink->setEnabled(!imageLink.isEmpty());
}

// The host wrote it, and another kind of address could start a program.
void DlgUpload::openLink(const QString &link)
{
    const QUrl url(link);
    if (url.scheme() == "http" || url.scheme() == "https")
        QDesktopServices::openUrl(url);
}

// ---- The photo service ----

Flickr *DlgUpload::ensureFlickr()
{
    if (!flickr) {
        flickr = new Flickr(product::address(product::PhotoServer), product::serverKey("photoKey"),
            product::serverKey("photoSecret"), this);
        connect(flickr, &Flickr::logged, this, &DlgUpload::onLogged);
        connect(flickr, &Flickr::error, this, &DlgUpload::onError);
        connect(flickr, &Flickr::uploaded, this, &DlgUpload::onUploaded);
        connect(flickr, &Flickr::uploadProgress, this, &DlgUpload::showProgress);
    }
    return flickr;
}

void DlgUpload::onLogged(const QString &userName, const QString &, const QString &token)
{
    int index = ui->cbUser->findText(userName, Qt::MatchExactly | Qt::MatchCaseSensitive);
    if (index < 0) {
        index = 0;
        ui->cbUser->insertItem(index, userName);
    }
    ui->cbUser->setItemData(index, token);
    ui->cbUser->setCurrentIndex(index);
    onServiceChanged();
}

void DlgUpload::onError(int, const QString &message)
{
    setUploading(false);
    onServiceChanged();
    showMessage(this, tr("Error"), message);
}

void DlgUpload::onUploaded()
{
    setUploading(false);
    onServiceChanged();
    showMessage(this, tr("Upload"), "Image file is correctly uploaded.", QMessageBox::Information);
}

#include "moc_dlgupload.cpp"
