#include "tools/adjust/dlgprocess.h"

#include "core/appsettings.h"
#include "core/icons.h"
#include "core/settingshelper.h"
#include "core/viewsettings.h"
#include "tools/adjust/dlgprocesspanel.h"
#include "tools/adjust/latestprocess.h"
#include "ui_dlgprocess.h"
#include "views/edit/bitmapprocessbase.h"
#include "views/edit/bitmapviewprocess.h"
#include "views/picture/linkedviews.h"
#include "views/picture/mybitmapview.h"
#include "widgets/forms.h"

#include <QPointer>
#include <QScopedValueRollback>
#include <QStandardItemModel>
#include <QToolBar>

DlgProcess::DlgProcess(
    QWidget *parent, DlgProcessPanel *panel, const QString &title, const char *settingsGroup, bool showApplyUndo)
    : PresetDialog(parent)
    , ui(new Ui::DlgProcessClass)
    , panel(panel)
    , settingsGroup(settingsGroup)
    , previewProcess(new LatestProcess(this))
{
    ui->setupUi(this);
    setWindowTitle(title);
    setPresetControls(ui->cbPreset, ui->tbPresetSave, ui->tbPresetDel);
    ui->panelLayout->insertWidget(0, panel, 1);
    panel->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Minimum);
    moveToEndOfTabOrder({ ui->pbApply, ui->pbUndo, ui->buttonBox });
    for (QWidget *button : { ui->pbApply, ui->pbUndo })
        button->setVisible(showApplyUndo);
    buildPreviews();

    resizeTimer.setSingleShot(true);
    resizeTimer.setInterval(400);
    connect(&resizeTimer, &QTimer::timeout, this, [this] {
        if (!fullResolution)
            onUpdateBitmap();
    });

    connect(panel, &DlgProcessPanel::updateRequested, this, &DlgProcess::onPanelChanged);
    connect(ui->cbPreview, &QCheckBox::toggled, this, &DlgProcess::onPreviewToggled);
    connect(ui->cbApply, &QCheckBox::toggled, this, &DlgProcess::onApplyToImageToggled);
    connect(ui->pbApply, &QPushButton::clicked, this, &DlgProcess::onApply);
    connect(ui->pbUndo, &QPushButton::clicked, this, &DlgProcess::onUndo);
}

DlgProcess::~DlgProcess() = default;

void DlgProcess::buildPreviews()
{
    MyBitmapView *source = ui->spreview->view();
    MyBitmapView *result = ui->dpreview->view();
    for (MyBitmapView *view : { source, result }) {
        view->setZoomFilters(0, -1);
        view->setFit(MyBitmapView::FitLarger);
        view->setBackgroundColor(ViewSettings::instance()->backColor);
        view->setFocusPolicy(Qt::ClickFocus); // the Tab key goes on to the values
    }
    linkViews(source, result);

    auto *toolBar = new QToolBar(ui->wTool);
    toolBar->setOrientation(Qt::Vertical);
    ui->toolLayout->addWidget(toolBar);
    toolBar->addAction(namedIcon("min_zoomout.png"), tr("Zoom out"), source, &MyBitmapView::zoomOut);
    toolBar->addAction(namedIcon("min_zoomin.png"), tr("Zoom in"), source, &MyBitmapView::zoomIn);
    toolBar->addAction(namedIcon("min_zoom.png"), tr("Zoom 100%"), source, &MyBitmapView::zoom100);
    toolBar->addAction(namedIcon("min_bestfit.png"), tr("Best fit"), source, &MyBitmapView::bestFit);

    connect(previewProcess, &LatestProcess::finished, this, [this](const Bitmap &processed) {
        if (!processed.isNull())
            applyBitmapToView(ui->dpreview->view(), processed);
    });
}

void DlgProcess::setPanelFramed(bool framed)
{
    ui->gbProcess->setFlat(!framed);
    const int margin = framed ? 2 : 0;
    ui->panelLayout->setContentsMargins(margin, margin, margin, margin);
}

void DlgProcess::setPanelExpanding()
{
    panel->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
    ui->gbProcess->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    ui->verticalLayout->setStretchFactor(ui->gbProcess, 3);
}

void DlgProcess::setPresetsVisible(bool visible, bool builtInSelectable)
{
    for (QWidget *widget :
        std::initializer_list<QWidget *>{ ui->lPreset, ui->cbPreset, ui->tbPresetSave, ui->tbPresetDel })
        widget->setVisible(visible);
    builtInPresetsSelectable = builtInSelectable;
}

void DlgProcess::readSettings()
{
    const std::unique_ptr<QSettings> store = AppSettings::instance()->openSettings();
    store->beginGroup(settingsGroup);
    restoreDialogSize(this, store->value("geometry").toByteArray());
    fullResolution = store->value("fullRes", true).toBool();
    restorePresets(store->value("presets").toMap());
    ui->cbPreview->setChecked(store->value("preview", true).toBool());
    ui->cbApply->setChecked(store->value("apply", false).toBool());
    onPreviewToggled();
}

void DlgProcess::writeSettings()
{
    const std::unique_ptr<QSettings> store = AppSettings::instance()->openSettings();
    store->beginGroup(settingsGroup);
    store->setValue("geometry", saveGeometry());
    store->setValue("preview", ui->cbPreview->isChecked());
    store->setValue("apply", ui->cbApply->isChecked());
    store->setValue("presets", presetsToStore());
}

void DlgProcess::restorePresets(const QVariantMap &stored)
{
    fillPresets(stored);
    if (auto *items = qobject_cast<QStandardItemModel *>(ui->cbPreset->model()); items && !builtInPresetsSelectable) {
        for (int i = 0; i < BuiltInPresetCount; ++i)
            items->item(i)->setEnabled(false);
    }
    // The panel has its default values already.
    const QSignalBlocker blocker(ui->cbPreset);
    ui->cbPreset->setCurrentIndex(DefaultPreset);
}

bool DlgProcess::exec(BitmapViewProcess &edited)
{
    edit = &edited;
    panel->setBitmap(edit->startImage());
    readSettings();
    const QPointer<DlgProcess> alive = this;
    const bool accepted = execOn(edited);
    if (!alive)
        return false;
    writeSettings();
    if (!accepted)
        return false;
    if (!valuesAreApplied) {
        return finish(*panel->createProcess(), wholeImagePreview());
    }
    endPreview();
    return true;
}

void DlgProcess::resizeEvent(QResizeEvent *event)
{
    QDialog::resizeEvent(event);
    resizeTimer.start();
}

void DlgProcess::onPanelChanged()
{
    valuesAreApplied = false;
    // The panel may have put in other controls.
    moveToEndOfTabOrder({ ui->pbApply, ui->pbUndo, ui->buttonBox });
    if (!loadingPreset)
        forgetPreset();
    onValueChanged();
}

void DlgProcess::showPreview()
{
    if (!edit)
        return;
    if (ui->cbPreview->isChecked() && !valuesAreApplied)
        previewProcess->start(panel->createProcess(), ui->spreview->view()->bitmap(), QRect());
    else
        previewProcess->cancel();
    if (ui->cbApply->isChecked() && !valuesAreApplied)
        previewOnImage(panel->createProcess());
}

// The one in the dialog, when it has the same result as the picture itself.
LatestProcess *DlgProcess::wholeImagePreview() const
{
    return fullResolution && edit->view() && edit->view()->selectionRect().isEmpty() ? previewProcess : nullptr;
}

void DlgProcess::onPreviewToggled()
{
    const bool shown = ui->cbPreview->isChecked();
    const int room = ui->wPreview->height() + ui->verticalLayout->spacing();
    ui->wPreview->setVisible(shown);
    if (!shown && isVisible() && !isMaximized()) {
        layout()->activate();
        resize(width(), height() - room);
    }
    if (shown)
        onUpdateBitmap();
}

// The previews start from another picture.
void DlgProcess::onUpdateBitmap()
{
    previewProcess->cancel();
    if (!edit || !ui->cbPreview->isChecked())
        return;
    Bitmap image = edit->startImage();
    if (!fullResolution)
        image = image.shrunkSmooth(ui->spreview->width(), ui->spreview->height(), ZOV_RESIZE_TRIANGLE);
    for (MyBitmapView *view : { ui->spreview->view(), ui->dpreview->view() })
        applyBitmapToView(view, image);
    onValueChanged();
}

void DlgProcess::onApplyToImageToggled(bool on)
{
    for (QWidget *button : { ui->pbApply, ui->pbUndo })
        button->setEnabled(!on);
    if (on)
        onValueChanged();
    else
        endPreview();
}

void DlgProcess::onApply()
{
    if (!applyToImage(*panel->createProcess(), wholeImagePreview()))
        return;
    edit->commitStep();
    valuesAreApplied = true;
    onUpdateBitmap();
}

void DlgProcess::onUndo()
{
    if (!edit->undoStep())
        return;
    valuesAreApplied = false;
    onUpdateBitmap();
}

QByteArray DlgProcess::currentValues() const
{
    return panel->saveState();
}

void DlgProcess::onPreset(int index)
{
    ui->tbPresetDel->setEnabled(index >= BuiltInPresetCount);
    const QScopedValueRollback<bool> guard(loadingPreset, true);
    if (index == DefaultPreset)
        panel->reset();
    else if (index >= 0)
        panel->restoreState(presetAt(index).toByteArray());
}

#include "moc_dlgprocess.cpp"
