#include "tools/acquire/scanpanel.h"

#include "core/settingshelper.h"
#include "image/bitmap.h"
#include "image/zovfileinfo.h"
#include "views/picture/mybitmapview.h"
#include "widgets/longwork.h"
#include "widgets/notice.h"
#include "widgets/readerthread.h"

#include <QFormLayout>
#include <QPushButton>

static const QString settingsGroup = "Scan";

ScanPanel::ScanPanel(QWidget *parent)
    : QWidget(parent)
    , device(new QComboBox(this))
    , source(new QComboBox(this))
    , mode(new QComboBox(this))
    , resolution(new QComboBox(this))
    , previewButton(new QPushButton(tr("Pre&view"), this))
    , preview(new MyBitmapView(this))
    , scanner(std::make_shared<platform::Scanner>())
{
    auto *layout = new QHBoxLayout(this); // side by side, as both don't fit on a low screen one below the other
    layout->setContentsMargins(0, 0, 0, 0);
    auto *form = new QFormLayout;
    layout->addLayout(form);
    layout->addWidget(preview, 1);
    form->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
    form->addRow(tr("Scanner"), device);
    form->addRow(tr("Source"), source);
    form->addRow(tr("Mode"), mode);
    form->addRow(tr("Resolution"), resolution);
    previewButton->setObjectName("preview");
    previewButton->setAutoDefault(false);
    previewButton->setToolTip(tr("Shows what lies on the glass. Draw a frame to scan only a part of it."));
    form->addRow(QString(), previewButton);
    preview->setMinimumSize(240, 300); // about as a sheet of paper
    preview->setInteractionFlags(MyBitmapView::SelectionMode | MyBitmapView::ShadeOutsideSelection);
    preview->setZoomFilters(0, -1);
    preview->setFit(MyBitmapView::FitAlways);
    preview->setBackgroundColor(palette().color(QPalette::Window));
    preview->hide();
    connect(previewButton, &QPushButton::clicked, this, &ScanPanel::onPreview);
    // Only the user's choice counts; the boxes are also filled anew.
    connect(device, qOverload<int>(&QComboBox::activated), this, &ScanPanel::onDevice);
    connect(source, qOverload<int>(&QComboBox::activated), this, &ScanPanel::onSource);
}

QVector<platform::ScannerInfo> ScanPanel::findScanners(QWidget *parent)
{
    QVector<platform::ScannerInfo> found;
    const QPointer<QWidget> alive = parent;
    const bool completed
        = runLongReading(tr("Looking for scanners..."), [&](LongWork &) { found = platform::scanners(); });
    if (completed && found.isEmpty() && alive)
        showMessage(parent, tr("Scan"), tr("No scanner was found."), QMessageBox::Information);
    return completed ? found : QVector<platform::ScannerInfo>();
}

void ScanPanel::rememberDevice(const QString &device)
{
    SettingsHelper(settingsGroup).settings().setValue("device", device);
}

QString ScanPanel::rememberedDevice()
{
    return SettingsHelper(settingsGroup).settings().value("device").toString();
}

void ScanPanel::setScanners(const QVector<platform::ScannerInfo> &scanners)
{
    for (const platform::ScannerInfo &info : scanners)
        device->addItem((info.maker + ' ' + info.model).simplified(), info.device);
    device->setCurrentIndex(qMax(0, device->findData(rememberedDevice())));
    onDevice();
}

// False when the user has stopped it, or this panel has gone meanwhile.
bool ScanPanel::work(const QString &text, const std::function<void(platform::Scanner &)> &step)
{
    const QPointer<ScanPanel> alive = this;
    const bool completed = runLongReading(text, [step, scanner = scanner](LongWork &) { step(*scanner); });
    return alive && completed;
}

void ScanPanel::showError()
{
    if (!scanner->error().isEmpty())
        showMessage(this, tr("Scan"), tr("The scanner reports an error: %1").arg(scanner->error()));
}

void ScanPanel::onDevice()
{
    const QString name = device->currentData().toString();
    if (!work(tr("Preparing the scanner..."), [name](platform::Scanner &scanner) { scanner.open(name); }))
        return;
    showError();
    SettingsHelper stored(settingsGroup);
    source->clear();
    source->addItems(scanner->sources());
    source->setCurrentText(stored.settings().value("source").toString());
    onSource();
}

void ScanPanel::onSource()
{
    const QString name = source->currentText();
    if (name.isEmpty() || work(tr("Preparing the scanner..."), [name](platform::Scanner &s) { s.setSource(name); }))
        fillChoices();
}

void ScanPanel::fillChoices()
{
    preview->clear();
    preview->hide();
    previewButton->setEnabled(scanner->isOpen() && !scanner->hasFeeder()); // which would throw the sheet out
    SettingsHelper stored(settingsGroup);
    mode->clear();
    mode->addItems(scanner->modes());
    const QString color = stored.settings().value("mode", "Color").toString();
    mode->setCurrentText(color);
    resolution->clear();
    for (const int dpi : scanner->resolutions())
        resolution->addItem(tr("%1 dpi").arg(dpi), dpi);
    const int usual = resolution->findData(300);
    const int last = resolution->findData(stored.settings().value("resolution").toInt());
    resolution->setCurrentIndex(last >= 0 ? last : qMax(usual, 0));
    for (QComboBox *choice : { source, mode, resolution })
        choice->setEnabled(choice->count() > 1);
}

void ScanPanel::store() const
{
    rememberDevice(device->currentData().toString());
    SettingsHelper stored(settingsGroup);
    stored.settings().setValue("source", source->currentText());
    stored.settings().setValue("mode", mode->currentText());
    stored.settings().setValue("resolution", resolution->currentData());
}

// Null when the user has stopped it, the feeder is empty or the scanner has failed.
static QImage scanPage(const std::shared_ptr<platform::Scanner> &scanner, bool *stopped)
{
    QImage image;
    *stopped = !runLongWork(QCoreApplication::translate("ScanPanel", "Scanning..."), [&](LongWork &work) {
        work.count = 100;
        image = scanner->scan([&work](int percent) {
            work.done = percent;
            return !work.stop;
        });
    });
    return image;
}

static Bitmap withResolution(const QImage &image)
{
    Bitmap page = Bitmap::fromImage(image);
    constexpr double metresPerInch = 0.0254;
    const int dpi = qRound(image.dotsPerMeterX() * metresPerInch);
    if (!page.isNull())
        page.setDpi(dpi, dpi, false);
    return page;
}

QRectF ScanPanel::chosenArea() const
{
    const QRectF area = preview->selectionRect();
    const QSizeF whole = preview->imageSize();
    return area.isEmpty() || whole.isEmpty() ? QRectF(0, 0, 1, 1)
                                             : QRectF(area.x() / whole.width(), area.y() / whole.height(),
                                                 area.width() / whole.width(), area.height() / whole.height());
}

bool ScanPanel::prepare(int dpi, const QRectF &area)
{
    return work(tr("Preparing the scanner..."), [mode = mode->currentText(), dpi, area](platform::Scanner &s) {
        if (!mode.isEmpty())
            s.setMode(mode);
        if (dpi > 0)
            s.setResolution(dpi);
        s.setArea(area);
    });
}

void ScanPanel::onPreview()
{
    // The lowest ones of some devices show nothing.
    constexpr int enough = 50;
    int choice = 0;
    while (choice < resolution->count() - 1 && resolution->itemData(choice).toInt() < enough)
        ++choice;
    if (!prepare(resolution->itemData(choice).toInt(), QRectF(0, 0, 1, 1)))
        return;
    const QPointer<ScanPanel> alive = this;
    bool stopped = false;
    const Bitmap page = withResolution(scanPage(scanner, &stopped));
    if (!alive)
        return;
    if (page.isNull())
        return showError();
    preview->setBitmap(QString(), page, ZovFileInfo());
    preview->clearSelection();
    preview->show();
}

int ScanPanel::scan(const std::function<void(const Bitmap &)> &take)
{
    store();
    if (!prepare(resolution->currentData().toInt(), chosenArea()))
        return 0;
    const QPointer<ScanPanel> alive = this;
    for (int pages = 0;; ++pages) {
        bool stopped = false;
        const QImage image = scanPage(scanner, &stopped);
        if (!alive)
            return pages;
        const Bitmap page = withResolution(image);
        if (page.isNull()) {
            showError();
            if (!image.isNull())
                showMessage(this, tr("Scan"), tr("There is not enough memory for the page."));
            else if (!stopped && scanner->error().isEmpty() && pages == 0)
                showMessage(this, tr("Scan"), tr("There is no paper in the feeder."), QMessageBox::Information);
            return pages;
        }
        take(page);
        if (!alive || stopped || !scanner->hasFeeder())
            return pages + 1;
    }
}

#include "moc_scanpanel.cpp"
