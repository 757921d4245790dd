#include "tools/create/dlgcontactsheet.h"
#include "ui_dlgcontactsheet.h"

#include "core/pathparts.h"
#include "core/settingshelper.h"
#include "core/viewsettings.h"
#include "image/loadoptions.h"
#include "items/model/temporaryfilelist.h"
#include "tools/create/contactsheetprocess.h"
#include "views/files/options/dlgwritesettings.h"
#include "views/picture/mybitmapview.h"
#include "widgets/diskanswer.h"
#include "widgets/filedialogs.h"
#include "widgets/notice.h"
#include "widgets/readerthread.h"
#include "widgets/themedmenu.h"

#include <QDesktopServices>
#include <QMessageBox>
#include <QPointer>
#include <QScreen>
#include <QUrl>

static constexpr double centimetresPerInch = 30.479 / 12; // as the stored sizes have always been converted
static const char *const formats[] = { "jpeg", "png", "tiff", "gif", "bmp", "pdf" };

bool runContactSheetDialog(DlgContactSheet *dialog, const PictureSources &pictures)
{
    return dialog->run(pictures);
}

DlgContactSheet::DlgContactSheet(QWidget *parent)
    : QDialog(parent,
        Qt::Window | Qt::WindowTitleHint | Qt::WindowSystemMenuHint | Qt::WindowMaximizeButtonHint
            | Qt::WindowCloseButtonHint)
    , ui(std::make_unique<Ui::DlgContactSheet>())
    , saveSettings(LoadOptions::instance()->saveSettings)
{
    ui->setupUi(this);
    for (const char *name : formats)
        ui->cbFormat->addItem(QString::fromLatin1(zovGetFormatDescription(zovGetFormatIndexByName(name))));
    ui->teInfo->setPresetsVisible(false);
    ui->buttonBox->button(QDialogButtonBox::Ok)->setText(tr("&Create"));
    ui->wPreview->view()->setBackgroundColor(ViewSettings::instance()->backColor);
}

DlgContactSheet::~DlgContactSheet() = default;

// The older key held points of the screen. Such a font keeps its height in pixels.
static QFont firstFont(const QSettings &settings)
{
    QFont font = QApplication::font();
    if (!settings.contains("font")) {
        font.setPointSizeF(qMax(font.pointSizeF(), 12.0));
        return font;
    }
    font = settings.value("font").value<QFont>();
    const double pixels = font.pointSizeF() > 0
        ? font.pointSizeF() * QGuiApplication::primaryScreen()->logicalDotsPerInchY() / 72
        : font.pixelSize();
    font.setPointSizeF(pixels * 72 / qMax(1, settings.value("dpi", 72).toInt()));
    return font;
}

static void addPairs(SettingsHelper &helper, const Ui::DlgContactSheet &ui)
{
    for (const SettingsPair &pair : QList<SettingsPair>{
             { ui.sbWInt, "iwidth", 1024 },
             { ui.sbHInt, "iheight", 1024 },
             { ui.sbWDbl, "dwidth", 0 },
             { ui.sbHDbl, "dheight", 0 },
             { ui.sbDPI, "dpi", 72 },
             { ui.cbUnit, "unit", 0 },
             { ui.sbColumn, "column", 4 },
             { ui.sbRow, "row", 4 },
             { ui.sbHorzSpacing, "horzSpacing", 0 },
             { ui.sbVertSpacing, "vertSpacing", 0 },
             { ui.sbHorzMargin, "horzMargin", 0 },
             { ui.sbVertMargin, "vertMargin", 0 },
             { ui.cbFill, "fill", false },
             { ui.cpBackColor, "backColor", QColor(Qt::white) },
             { ui.cbBackImage, "useBackImage", false },
             { ui.leBackImage, "backImage" },
             { ui.cpTextBackColor, "textBackColor", QColor(Qt::white) },
             { ui.cbTextBackColor, "useTextBackColor", false },
             { ui.cpTextColor, "textColor", QColor(Qt::black) },
             { ui.cpThumbBackColor, "thumbBackColor", QColor(Qt::white) },
             { ui.cbThumbBackColor, "useThumbBackColor", false },
             { ui.pbFont, "sheetFont", firstFont(helper.settings()) },
             { ui.gbHeader, "useHeader", false },
             { ui.leHeader, "header" },
             { ui.gbFooter, "useFooter", false },
             { ui.leFooter, "footer" },
             { ui.gbInfo, "useInfo", true },
             { ui.teInfo, "info", "{Filename}" },
             { ui.rbSrcFolder, ui.rbFolder, "folderUse", true },
             { ui.wFolder, "folder" },
             { ui.leFilename, "filename", "Sheet_####" },
             { ui.cbFormat, "format", 0 },
             { ui.cbFinish, "afterFinish", 0 },
         })
        helper.addPair(pair);
}

bool DlgContactSheet::run(const PictureSources &pictures)
{
    connect(ui->rbFolder, &QRadioButton::toggled, ui->wFolder, &QWidget::setEnabled);
    startFolder
        = pictures.isEmpty() ? QString() : TemporaryFileList::instance()->folderForResults(pictures.first().path);
    ui->wFilelist->addPictures(pictures);
    SettingsHelper helper("ContactSheet");
    addPairs(helper, *ui);
    restoreDialogState(helper, this);
    if (ui->wFolder->folder().isEmpty())
        ui->rbSrcFolder->setChecked(true);
    ui->wFilelist->restoreSettings(&helper.settings());
    previousUnit = ui->cbUnit->currentIndex();
    onUnitChanged(previousUnit);
    connectControls();

    const QPointer<DlgContactSheet> alive = this;
    const bool accepted = exec() == Accepted;
    if (!alive)
        return false;
    saveDialogState(helper);
    ui->wFilelist->saveSettings(&helper.settings());
    if (accepted)
        createSheets();
    return accepted;
}

void DlgContactSheet::connectControls()
{
    connect(ui->buttonBox, &QDialogButtonBox::accepted, this, &DlgContactSheet::onCreate);
    connect(ui->buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(ui->cbUnit, qOverload<int>(&QComboBox::currentIndexChanged), this, &DlgContactSheet::onUnitChanged);
    connect(ui->tbPreset, &QToolButton::clicked, this, &DlgContactSheet::onPreset);
    // A chosen paper stays that paper; a typed number of pixels stays that number.
    connect(ui->sbDPI, qOverload<int>(&QSpinBox::valueChanged), this, [this] {
        if (ui->cbUnit->currentIndex() == Pixels && QSize(ui->sbWInt->value(), ui->sbHInt->value()) == paperPixels)
            showPaper();
    });
    connect(ui->tbBackImage, &QToolButton::clicked, this, &DlgContactSheet::onBackImage);
    connect(ui->pbSettings, &QPushButton::clicked, this, &DlgContactSheet::onSettings);
    connect(ui->tabWidget, &QTabWidget::currentChanged, this, &DlgContactSheet::onTabChanged);
    connect(ui->tbPrevious, &QToolButton::clicked, this, [this] { showPage(currentPage - 1); });
    connect(ui->tbNext, &QToolButton::clicked, this, [this] { showPage(currentPage + 1); });
    for (const auto &[button, edit] :
        { qMakePair(ui->tbHeaderInsert, ui->leHeader), qMakePair(ui->tbFooterInsert, ui->leFooter) })
        connect(button, &QToolButton::clicked, this,
            [this, button = button, edit = edit] { openMenu(button->mapToGlobal(button->rect().topRight()), edit); });

    const MyBitmapView *view = ui->wPreview->view();
    connect(ui->tbZoomIn, &QToolButton::clicked, view, &MyBitmapView::zoomIn);
    connect(ui->tbZoomOut, &QToolButton::clicked, view, &MyBitmapView::zoomOut);
    connect(ui->tbFit, &QToolButton::clicked, view, &MyBitmapView::bestFit);
    connect(ui->tbZoom100, &QToolButton::clicked, view, &MyBitmapView::zoom100);
}

QByteArray DlgContactSheet::format() const
{
    return formats[qBound(0, ui->cbFormat->currentIndex(), int(std::size(formats)) - 1)];
}

QSizeF DlgContactSheet::sizeInInches(int unit) const
{
    const QSizeF size(ui->sbWDbl->value(), ui->sbHDbl->value());
    switch (unit) {
    case Pixels:
        return QSizeF(ui->sbWInt->value(), ui->sbHInt->value()) / ui->sbDPI->value();
    case Centimetres:
        return size / centimetresPerInch;
    case Millimetres:
        return size / centimetresPerInch / 10;
    default:
        return size;
    }
}

void DlgContactSheet::onUnitChanged(int unit)
{
    for (QWidget *box : { ui->sbWInt, ui->sbHInt })
        box->setVisible(unit == Pixels);
    for (QWidget *box : { ui->sbWDbl, ui->sbHDbl })
        box->setVisible(unit != Pixels);
    if (unit == previousUnit)
        return;
    QSizeF size = sizeInInches(std::exchange(previousUnit, unit));
    if (unit == Pixels) {
        ui->sbWInt->setValue(int(size.width() * ui->sbDPI->value() + 0.5));
        ui->sbHInt->setValue(int(size.height() * ui->sbDPI->value() + 0.5));
        return;
    }
    if (unit != Inches)
        size *= unit == Centimetres ? centimetresPerInch : 10 * centimetresPerInch;
    ui->sbWDbl->setValue(size.width());
    ui->sbHDbl->setValue(size.height());
}

ContactSheetParams DlgContactSheet::params() const
{
    ContactSheetParams params;
    params.dpi = ui->sbDPI->value();
    const int unit = ui->cbUnit->currentIndex();
    const QSizeF size = sizeInInches(unit) * params.dpi;
    params.pageWidth = unit == Pixels ? ui->sbWInt->value() : int(size.width());
    params.pageHeight = unit == Pixels ? ui->sbHInt->value() : int(size.height());
    params.columns = ui->sbColumn->value();
    params.rows = ui->sbRow->value();
    params.horzSpacing = ui->sbHorzSpacing->value();
    params.vertSpacing = ui->sbVertSpacing->value();
    params.horzMargin = ui->sbHorzMargin->value();
    params.vertMargin = ui->sbVertMargin->value();
    params.fill = ui->cbFill->isChecked();
    params.backColor = ui->cpBackColor->currentColor();
    params.textBackColor = ui->cpTextBackColor->currentColor();
    params.textColor = ui->cpTextColor->currentColor();
    params.thumbBackColor = ui->cpThumbBackColor->currentColor();
    params.useTextBackColor = ui->cbTextBackColor->isChecked();
    params.useThumbBackColor = ui->cbThumbBackColor->isChecked();
    params.font = ui->pbFont->currentFont();
    if (ui->cbBackImage->isChecked())
        params.backImage = QDir::fromNativeSeparators(ui->leBackImage->text());
    if (ui->gbHeader->isChecked())
        params.header = ui->leHeader->text();
    if (ui->gbFooter->isChecked())
        params.footer = ui->leFooter->text();
    if (ui->gbInfo->isChecked())
        params.info = ui->teInfo->text();
    return params;
}

void DlgContactSheet::createSheets()
{
    ContactSheetParams output = params();
    output.fileNameTemplate = ui->leFilename->text();
    const PictureSources pictures = ui->wFilelist->pictures();
    const bool besideFiles = ui->rbSrcFolder->isChecked() && !pictures.isEmpty();
    output.outputFolder
        = besideFiles ? TemporaryFileList::instance()->folderForResults(pictures.first().path) : ui->wFolder->folder();
    output.formatIndex = zovGetFormatIndexByName(format());
    output.saveSettings = saveSettings;
    if (!askDisk([output] { return QDir().mkpath(output.outputFolder); }))
        return;
    const std::unique_ptr<ContactSheetProcess, LeaveThread> process(new ContactSheetProcess(pictures, output));
    if (!process->startJob(parentWidget()))
        return;
    process->reportFailures(parentWidget());
    if (process->pageCount() == 0)
        return;
    if (ui->cbFinish->currentIndex() == OpenFileExplorer)
        QDesktopServices::openUrl(QUrl::fromLocalFile(process->writtenFolder()));
    else if (ui->cbFinish->currentIndex() == OpenBrowser)
        emit openBrowserRequested(process->writtenFolder());
}

void DlgContactSheet::onPreset()
{
    const struct {
        const char *text;
        QSizeF inches, millimetres;
    } presets[] = {
        { QT_TR_NOOP("Letter (8.5x11 inch)"), { 8.5, 11 }, { 215.9, 279.4 } },
        { QT_TR_NOOP("Legal (8.5x14 inch)"), { 8.5, 14 }, { 216, 356 } },
        { QT_TR_NOOP("A4 (21.0x29.7cm)"), { 8.3, 11.7 }, { 210, 297 } },
        { QT_TR_NOOP("A3 (29.7x42.0cm)"), { 11.7, 16.5 }, { 297, 420 } },
        { QT_TR_NOOP("4x6 inch"), { 4, 6 }, { 102, 152 } },
        { QT_TR_NOOP("5x7 inch"), { 5, 7 }, { 127, 178 } },
        { QT_TR_NOOP("6x8 inch"), { 6, 8 }, { 152, 203 } },
        { QT_TR_NOOP("8x10 inch"), { 8, 10 }, { 203, 254 } },
        { QT_TR_NOOP("9x12 inch"), { 9, 12 }, { 240, 305 } },
        { QT_TR_NOOP("11x14 inch"), { 11, 14 }, { 279, 356 } },
    };
    ThemedMenu menu(this);
    for (const auto &preset : presets)
        menu.addAction(tr(preset.text));
    const QAction *chosen = menu.exec(ui->tbPreset->mapToGlobal(ui->tbPreset->rect().topRight()));
    if (!chosen)
        return;
    const auto &preset = presets[menu.actions().indexOf(const_cast<QAction *>(chosen))];
    const int unit = ui->cbUnit->currentIndex();
    if (unit == Pixels) {
        paper = preset.inches;
        showPaper();
        return;
    }
    const QSizeF size = unit == Inches ? preset.inches : preset.millimetres / (unit == Centimetres ? 10 : 1);
    ui->sbWDbl->setValue(size.width());
    ui->sbHDbl->setValue(size.height());
}

void DlgContactSheet::showPaper()
{
    ui->sbWInt->setValue(int(ui->sbDPI->value() * paper.width() + 0.5));
    ui->sbHInt->setValue(int(ui->sbDPI->value() * paper.height() + 0.5));
    paperPixels = QSize(ui->sbWInt->value(), ui->sbHInt->value());
}

void DlgContactSheet::openMenu(const QPoint &pos, QLineEdit *edit)
{
    ThemedMenu menu(this);
    for (const QString &text : { tr("Page number"), tr("Page count"), tr("Current date") })
        menu.addAction(text);
    const char *const placeholders[] = { "{Page number}", "{Page count}", "{Current date}" };
    QAction *chosen = menu.exec(pos);
    if (!chosen)
        return;
    const int end = edit->text().size();
    edit->setText(edit->text() + placeholders[menu.actions().indexOf(chosen)]);
    edit->setCursorPosition(end);
}

void DlgContactSheet::onBackImage()
{
    const QString file = openImageFilter(this, startFolder.isEmpty() ? ui->leBackImage->text() : startFolder);
    if (file.isEmpty())
        return;
    ui->leBackImage->setText(QDir::toNativeSeparators(file));
    ui->cbBackImage->setChecked(true);
}

void DlgContactSheet::onTabChanged(int index)
{
    if (ui->tabWidget->widget(index) == ui->tabPreview)
        showPage(0);
}

void DlgContactSheet::showPage(int page)
{
    const std::unique_ptr<ContactSheetProcess, LeaveThread> process(
        new ContactSheetProcess(ui->wFilelist->pictures(), params()));
    const QPointer<DlgContactSheet> alive = this;
    if (!process->startJob(this, page) || !alive)
        return;
    ui->wPreview->view()->setBitmap(QString(), process->resultPage(), ZovFileInfo());
    pageCount = process->pageCount();
    currentPage = page;
    ui->tbPrevious->setEnabled(currentPage > 0 && pageCount > 1);
    ui->tbNext->setEnabled(currentPage < pageCount - 1);
}

void DlgContactSheet::onSettings()
{
    DlgWriteSettings::execForFormat(zovGetFormatIndexByName(format()), &saveSettings, this);
}

void DlgContactSheet::onCreate()
{
    const QPointer<DlgContactSheet> alive = this;
    if (!ui->rbFolder->isChecked() || ui->wFolder->checkFolder())
        accept();
    else if (alive)
        ui->tabWidget->setCurrentWidget(ui->tabSettings);
}

#include "moc_dlgcontactsheet.cpp"
