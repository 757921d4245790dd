#include "tools/paint/paintwidget.h"
#include "ui_paintwidget.h"

#include "core/appsettings.h"
#include "core/icons.h"
#include "core/settingshelper.h"
#include "tools/paint/paintcallout.h"
#include "tools/paint/paintedpicture.h"
#include "tools/paint/paintimage.h"
#include "tools/paint/paintpresets.h"
#include "tools/paint/paintshapes.h"
#include "tools/paint/painttext.h"
#include "widgets/commands/commandinfo.h"
#include "widgets/commands/shortcutmanager.h"
#include "widgets/formbinder.h"

#include <QButtonGroup>
#include <QFileDialog>
#include <QPainter>
#include <QScopedValueRollback>
#include <QShortcut>

static int toAlpha(int percent)
{
    return percent * 255 / 100;
}

static int toPercent(int alpha)
{
    return (alpha * 100 + 127) / 255;
}

PaintItem *PaintCallback::createItem() const
{
    return static_cast<PaintWidget *>(parent())->createItem();
}

bool PaintCallback::isNotPencil() const
{
    return static_cast<PaintWidget *>(parent())->currentTool() != PencilTool;
}

PaintItem *newPaintItem(PaintToolKind kind, const QString &imageFile)
{
    switch (kind) {
    case LineTool:
        return new PaintLine;
    case RectangleTool:
        return new PaintRectangle;
    case EllipseTool:
        return new PaintEllipse;
    case TextTool:
        return new PaintText;
    case ImageTool:
        return new PaintImage(imageFile);
    case PencilTool:
        return new PaintPencil;
    case CalloutTool:
        return new PaintCallout(QString());
    default:
        return nullptr;
    }
}

// ---- Construction ----

PaintWidget::PaintWidget(QWidget *parent)
    : QWidget(parent)
    , ui(std::make_unique<Ui::PaintWidgetClass>())
{
    ui->setupUi(this);
    view = ui->preview->view();
    connect(view, &PaintBitmapView::selectionChanged, this, &PaintWidget::onSelectionChanged);
    connect(view, &PaintBitmapView::positionChanged, this, &PaintWidget::onPositionChanged);
    connect(view, &PaintBitmapView::clicked, this, &PaintWidget::onClicked);
    connect(view, &MyBitmapView::zoomChanged, this,
        [this](int zoom) { ui->lInfo->setText(QString("%1%").arg(zoom / 100)); });
    connectTools();
    connectItemControls();

    const QPair<QToolButton *, const char *> icons[] = { { ui->tbSelect, "paint_arrow.png" },
        { ui->tbPipette, "paint_pipette.png" }, { ui->tbAddLine, "paint_line.png" },
        { ui->tbPencil, "paint_pencil.png" }, { ui->tbAddRectangle, "paint_rectangle.png" },
        { ui->tbAddEllipse, "paint_circle.png" }, { ui->tbAddText, "paint_text.png" },
        { ui->tbAddImage, "paint_image.png" }, { ui->tbAddCallout, "paint_callout.png" },
        { ui->tbUndo, "cmd_undo.png" }, { ui->tbRedo, "cmd_redo.png" }, { ui->tbGrid, "paint_showGrid.png" },
        { ui->tbZoomIn, "min_zoomin.png" }, { ui->tbZoomOut, "min_zoomout.png" }, { ui->tbOrgZoom, "min_zoom.png" },
        { ui->tbFit, "min_bestfit.png" }, { ui->tbAlign1, "text_align_left.png" },
        { ui->tbAlign2, "text_align_center.png" }, { ui->tbAlign3, "text_align_right.png" },
        { ui->tbUnderline, "text_underline.png" }, { ui->tbItalic, "text_italic.png" }, { ui->tbBold, "text_bold.png" },
        { ui->tbStrike, "text_strikethrough.png" } };
    for (const auto &[button, file] : icons)
        button->setIcon(namedIcon(file));

    auto *alignments = new QButtonGroup(this);
    for (QToolButton *button : { ui->tbAlign1, ui->tbAlign2, ui->tbAlign3 })
        alignments->addButton(button);
    enableWith(ui->cbOutline, { ui->cpOutlineColor, ui->sbOutlineSize, ui->lOutlineSize });
    enableWith(ui->cbShadow,
        { ui->cpShadowColor, ui->lShadowBlur, ui->sbShadowBlur, ui->lShadowOffsetX, ui->sbShadowOffsetX,
            ui->lShadowOffsetY, ui->sbShadowOffsetY });
    ui->color2->setColors(Qt::white, Qt::black);
    ui->cpBackColor->setCurrentColor(Qt::white);
    ui->cpOutlineColor->setCurrentColor(Qt::white);
    ui->cpShadowColor->setCurrentColor(Qt::black);
    fillLineModes();
    fillLineStyles();
    fillFillModes();
    fillCallouts();
    connect(ui->buttonBox, &QDialogButtonBox::accepted, this, &PaintWidget::accepted);
    connect(ui->buttonBox, &QDialogButtonBox::rejected, this, &PaintWidget::rejected);
    view->creationCallback = new PaintCallback(this);
    ui->stackedWidget->setCurrentWidget(ui->page);
    QSizePolicy policy = ui->gbPresets->sizePolicy();
    policy.setRetainSizeWhenHidden(true); // or the window would grow with the first tool
    ui->gbPresets->setSizePolicy(policy);
    ui->gbPresets->hide();
    createShortcuts();
    ui->splitter->setStretchFactor(0, 0);
    ui->splitter->setStretchFactor(1, 10);
}

PaintWidget::~PaintWidget() = default;

void PaintWidget::connectTools()
{
    const QPair<QToolButton *, PaintToolKind> tools[]
        = { { ui->tbAddLine, LineTool }, { ui->tbAddRectangle, RectangleTool }, { ui->tbAddEllipse, EllipseTool },
              { ui->tbAddText, TextTool }, { ui->tbPencil, PencilTool }, { ui->tbAddCallout, CalloutTool } };
    for (const auto &[button, kind] : tools)
        connect(button, &QToolButton::clicked, this, [this, kind = kind] { selectTool(kind); });
    connect(ui->tbSelect, &QToolButton::clicked, this, &PaintWidget::onSelect);
    connect(ui->tbPipette, &QToolButton::clicked, this, &PaintWidget::onPipette);
    connect(ui->tbAddImage, &QToolButton::clicked, this, &PaintWidget::onAddImage);

    ui->tbUndo->setEnabled(false);
    ui->tbRedo->setEnabled(false);
    connect(&view->undoStack, &QUndoStack::canUndoChanged, ui->tbUndo, &QWidget::setEnabled);
    connect(&view->undoStack, &QUndoStack::canRedoChanged, ui->tbRedo, &QWidget::setEnabled);
    connect(ui->tbUndo, &QToolButton::pressed, view, &PaintBitmapView::undo);
    connect(ui->tbRedo, &QToolButton::pressed, view, &PaintBitmapView::redo);

    connect(ui->tbZoomIn, &QToolButton::pressed, view, &MyBitmapView::zoomIn);
    connect(ui->tbZoomOut, &QToolButton::pressed, view, &MyBitmapView::zoomOut);
    connect(ui->tbOrgZoom, &QToolButton::pressed, view, &MyBitmapView::zoom100);
    connect(ui->tbFit, &QToolButton::pressed, view, &MyBitmapView::bestFit);
    connect(ui->tbGrid, &QToolButton::clicked, view, &MyBitmapView::setShowGrid);

    connect(ui->tbPresets, &QToolButton::clicked, this, &PaintWidget::onPresetMenu);
    connect(ui->pbAddPreset, &QPushButton::clicked, this, &PaintWidget::onPresetAdd);
    connect(ui->pbManagePreset, &QPushButton::clicked, this, &PaintWidget::onPresetManage);
}

// Nothing happens while the controls are being filled, or when the selected item is of another kind.
template <typename Class>
void PaintWidget::changeItem(const std::function<void(Class &)> &change)
{
    auto *item = loading ? nullptr : dynamic_cast<Class *>(view->currentItem());
    if (!item)
        return;
    change(*item);
    view->update();
}

void PaintWidget::connectItemControls()
{
    connect(ui->color2, &Paint2ColorsButton::colorChanged, this, [this](const QColor &first, const QColor &second) {
        changeItem<PaintFillObject>([&](PaintFillObject &item) { item.fillColor = second; });
        changeItem<PaintColorObject>([&](PaintColorObject &item) { item.color = first; });
        changeItem<PaintText>([&](PaintText &item) { item.setColor(first); });
    });

    const auto valueChanged = qOverload<int>(&QSpinBox::valueChanged);
    const auto indexChanged = qOverload<int>(&QComboBox::currentIndexChanged);
    connect(ui->sbThickness, valueChanged, this,
        [this](int value) { changeItem<PaintColorObject>([=](PaintColorObject &item) { item.thickness = value; }); });
    connect(ui->sbOpacity, valueChanged, this, [this](int value) {
        changeItem<PaintColorObject>([=](PaintColorObject &item) { item.opacity = toAlpha(value); });
    });
    connect(ui->cbFill, indexChanged, this,
        [this](int index) { changeItem<PaintFillObject>([=](PaintFillObject &item) { item.fillMode = index; }); });
    connect(ui->cbLineStyle, indexChanged, this, [this](int index) {
        changeItem<PaintLineStyleObject>([=](PaintLineStyleObject &item) { item.style = index; });
    });
    connect(ui->cbLineMode, indexChanged, this,
        [this](int index) { changeItem<PaintLineModeObject>([=](PaintLineModeObject &item) { item.mode = index; }); });
    connect(ui->sbPThickness, valueChanged, this,
        [this](int value) { changeItem<PaintPencil>([=](PaintPencil &item) { item.thickness = value; }); });
    connect(ui->sbPOpacity, valueChanged, this,
        [this](int value) { changeItem<PaintPencil>([=](PaintPencil &item) { item.opacity = toAlpha(value); }); });
    connect(ui->listWidget, &QListWidget::currentItemChanged, this, [this](const QListWidgetItem *row) {
        if (row)
            changeItem<PaintCallout>([=](PaintCallout &item) { item.loadSvg(row->data(Qt::UserRole).toString()); });
    });
    connect(ui->sbOpacity_2, valueChanged, this,
        [this](int value) { changeItem<PaintImage>([=](PaintImage &item) { item.opacity = value; }); });
    connect(ui->cbStretch, &QCheckBox::toggled, this,
        [this](bool on) { changeItem<PaintImage>([=](PaintImage &item) { item.keepRatio = !on; }); });
    connect(ui->pbSetPosition, &QPushButton::pressed, this, &PaintWidget::onImageSetPosition);

    onEveryChange({ ui->cbFont, ui->sbFontSize, ui->sbTextOpacity, ui->tbBold, ui->tbItalic, ui->tbUnderline,
                      ui->tbStrike, ui->tbAlign1, ui->tbAlign2, ui->tbAlign3 },
        this, [this] { changeItem<PaintText>([this](PaintText &item) { applyFont(item); }); });
    onEveryChange({ ui->cbBack, ui->cbOutline, ui->cbShadow, ui->cpBackColor, ui->cpOutlineColor, ui->cpShadowColor,
                      ui->sbOutlineSize, ui->sbShadowBlur, ui->sbShadowOffsetX, ui->sbShadowOffsetY },
        this, [this] { changeItem<PaintText>([this](PaintText &item) { item.setEffects(textEffects()); }); });
    connect(ui->teText, &QPlainTextEdit::textChanged, this,
        [this] { changeItem<PaintText>([this](PaintText &item) { item.setText(ui->teText->toPlainText()); }); });
}

void PaintWidget::createShortcuts()
{
    const auto add = [this](const QKeySequence &key, const std::function<void()> &action) {
        if (!key.isEmpty())
            connect(new QShortcut(key, this), &QShortcut::activated, this, action);
    };
    const QPair<QKeySequence, std::function<void()>> own[] = {
        { Qt::Key_Delete, [this] { view->deleteCurrentItem(); } },
        { QKeySequence("Ctrl+Z"), [this] { view->undo(); } },
        { QKeySequence("Ctrl+Y"), [this] { view->redo(); } },
        { Qt::Key_X, [this] { ui->color2->setColors(ui->color2->second(), QColor(ui->color2->first())); } },
        { Qt::Key_D, [this] { ui->color2->setColors(Qt::black, Qt::white); } },
        { Qt::Key_T, [this] { selectTool(TextTool); } },
        { Qt::Key_U, [this] { onSelectCycle(); } },
    };
    ui->teText->installEventFilter(this);
    QList<QKeySequence> taken;
    for (const auto &[key, action] : own) {
        add(key, action);
        taken << key;
    }
    // Zooming keeps the viewer's keys, unless the user has given it one of the above.
    const QPair<const char *, std::function<void()>> zooms[] = {
        { "cmd_zoom100", [this] { view->setZoom(10000); } },
        { "cmd_zoomIn", [this] { view->zoomIn(); } },
        { "cmd_zoomOut", [this] { view->zoomOut(); } },
        { "cmd_fitAll", [this] { view->setFit(MyBitmapView::FitAlways); } },
    };
    for (const auto &[command, action] : zooms) {
        const QKeySequence key = ShortcutManager::instance()->keyInUse(viewerCommands, command);
        if (!taken.contains(key))
            add(key, action);
    }
}

// The text field has the focus after each new text. Once it has nothing left to take back, the key is the drawing's.
bool PaintWidget::eventFilter(QObject *object, QEvent *event)
{
    const bool isUndo
        = event->type() == QEvent::ShortcutOverride && static_cast<QKeyEvent *>(event)->matches(QKeySequence::Undo);
    if (object != ui->teText || !isUndo || ui->teText->document()->isUndoAvailable())
        return QWidget::eventFilter(object, event);
    event->ignore();
    return true;
}

static QPixmap swatch(const QSize &size, const QColor &background, const std::function<void(QPainter &)> &draw)
{
    const qreal ratio = qApp->devicePixelRatio();
    QPixmap pixmap(size * ratio);
    pixmap.setDevicePixelRatio(ratio);
    pixmap.fill(background);
    QPainter painter(&pixmap);
    draw(painter);
    return pixmap;
}

void PaintWidget::fillLineModes()
{
    for (const int mode :
        { PaintLineModeObject::PlainLine, PaintLineModeObject::ArrowAtEnd, PaintLineModeObject::ArrowsAtBothEnds }) {
        const QIcon icon = swatch(QSize(80, 14), Qt::white, [mode](QPainter &painter) {
            painter.setRenderHint(QPainter::Antialiasing);
            painter.setPen(Qt::NoPen);
            painter.setBrush(Qt::black);
            const bool both = mode == PaintLineModeObject::ArrowsAtBothEnds;
            painter.drawRect(both ? QRect(14, 5, 24, 4) : QRect(4, 5, 30, 4));
            if (mode != PaintLineModeObject::PlainLine)
                painter.drawPolygon(QPolygon({ { both ? 37 : 33, 1 }, { both ? 48 : 44, 7 }, { both ? 37 : 33, 13 } }));
            if (both)
                painter.drawPolygon(QPolygon({ { 15, 1 }, { 4, 7 }, { 15, 13 } }));
        });
        ui->cbLineMode->addItem(icon, QString());
    }
}

void PaintWidget::fillLineStyles()
{
    for (const Qt::PenStyle style : { Qt::SolidLine, Qt::DashLine, Qt::DotLine, Qt::DashDotLine, Qt::DashDotDotLine }) {
        const QIcon icon = swatch(QSize(80, 14), Qt::white, [style](QPainter &painter) {
            painter.setPen(QPen(Qt::black, 2, style, Qt::SquareCap, Qt::BevelJoin));
            painter.drawLine(2, 7, 78, 7);
        });
        ui->cbLineStyle->addItem(icon, QString());
    }
}

void PaintWidget::fillFillModes()
{
    ui->cbFill->setIconSize(QSize(30, 14));
    for (int mode = 0; mode < ui->cbFill->count(); ++mode) {
        const QIcon icon = swatch(QSize(30, 14), Qt::transparent, [mode](QPainter &painter) {
            painter.setPen(mode == PaintFillObject::FillOnly ? Qt::transparent : Qt::black);
            painter.setBrush(mode == PaintFillObject::ContourOnly ? QBrush(Qt::NoBrush) : QBrush(Qt::red));
            painter.drawRect(4, 4, 22, 6);
        });
        ui->cbFill->setItemIcon(mode, icon);
    }
}

void PaintWidget::fillCallouts()
{
    ui->listWidget->clear();
    const QDir folder(QCoreApplication::applicationDirPath() + "/AddOn/Callout");
    for (const QFileInfo &file : folder.entryInfoList(QDir::Files, QDir::Name)) {
        const QImage drawing(file.filePath());
        if (drawing.isNull())
            continue;
        auto *row = new QListWidgetItem(ui->listWidget);
        row->setIcon(QPixmap::fromImage(drawing.scaled(48, 48, Qt::KeepAspectRatio, Qt::SmoothTransformation)));
        row->setData(Qt::UserRole, file.filePath());
    }
    ui->listWidget->setCurrentRow(0);
}

// ---- Picture and settings ----

void PaintWidget::setImage(const QString &fileName, const Bitmap &bitmap)
{
    emit titleChangeRequest(tr("Draw [%1]").arg(QDir::toNativeSeparators(fileName)));
    picture = bitmap;
    view->setFit(MyBitmapView::FitLarger);
    view->setBitmap(QString(), AppSettings::instance()->forceIccConvert ? bitmap : bitmap.toSrgb(), ZovFileInfo());
}

bool PaintWidget::isModified() const
{
    return view->hasItems();
}

Bitmap PaintWidget::result() const
{
    return paintedPicture(picture, view->paintItems(), devicePixelRatioF());
}

void PaintWidget::bindSettings(SettingsHelper &helper)
{
    const QColor grey(128, 128, 128);
    helper.pairs = { { ui->splitter, "splitter1" }, { ui->sbOpacity_2, "imageOpacity", 100 },
        { ui->cbStretch, "imageStretch", false }, { ui->sbThickness, "thickness", 2 },
        { ui->sbOpacity, "opacity", 100 }, { ui->cbFill, "fill", 0 }, { ui->cbLineMode, "lineMode", 0 },
        { ui->cbLineStyle, "lineStyle", 0 }, { ui->sbPThickness, "Pthickness", 2 }, { ui->sbPOpacity, "Popacity", 100 },
        { ui->teText, "text", "" }, { ui->sbFontSize, "fontSize", 24.0 }, { ui->tbBold, "fontBold", false },
        { ui->tbItalic, "fontItalic", false }, { ui->tbUnderline, "fontUnderline", false },
        { ui->tbStrike, "fontStrike", false }, { ui->sbTextOpacity, "fontOpacity", 100 }, { ui->cbBack, "back", false },
        { ui->cpBackColor, "backColor", QColor(Qt::white) }, { ui->cbOutline, "outline", false },
        { ui->cpOutlineColor, "outlineColor", grey }, { ui->sbOutlineSize, "outlineSize", 2.0 },
        { ui->cbShadow, "shadow", false }, { ui->cpShadowColor, "shadowColor", QColor(Qt::black) },
        { ui->sbShadowBlur, "shadowBlur", 4 }, { ui->sbShadowOffsetX, "shadowX", 2 },
        { ui->sbShadowOffsetY, "shadowY", 2 } };
}

void PaintWidget::restoreSettings(SettingsHelper &helper)
{
    bindSettings(helper);
    restoreDialogState(helper, window());
    ui->color2->setColors(helper.readColor("color1", Qt::black), helper.readColor("color2", Qt::white));
    const QString family = helper.settings().value("fontName", "Arial").toString();
    if (const int row = ui->cbFont->findText(family, Qt::MatchFixedString); row >= 0)
        ui->cbFont->setCurrentIndex(row);
    const int alignment = helper.settings().value("fontAlign", 1).toInt();
    (alignment == 0 ? ui->tbAlign1 : alignment == 2 ? ui->tbAlign3 : ui->tbAlign2)->setChecked(true);
    ui->teText->selectAll();
}

void PaintWidget::saveSettings(SettingsHelper &helper)
{
    bindSettings(helper);
    helper.window = window();
    saveDialogState(helper);
    QSettings &settings = helper.settings();
    settings.setValue("color1", ui->color2->first());
    settings.setValue("color2", ui->color2->second());
    settings.setValue("fontName", ui->cbFont->currentFont().family());
    settings.setValue("fontAlign", ui->tbAlign1->isChecked() ? 0 : ui->tbAlign3->isChecked() ? 2 : 1);
}

// ---- Tools ----

void PaintWidget::selectTool(PaintToolKind kind)
{
    tool = kind;
    const std::unique_ptr<PaintItem> prototype(newPaintItem(kind));
    view->setCreateMode();
    setToolButtons(prototype.get());
    updateSettingsPage(prototype.get());
}

void PaintWidget::onSelect()
{
    tool = SelectTool;
    setToolButtons(nullptr, ui->tbSelect);
    view->setPickerMode(false);
    updateSettingsPage(view->currentItem());
}

void PaintWidget::onPipette()
{
    setToolButtons(nullptr, ui->tbPipette);
    ui->stackedWidget->setCurrentWidget(ui->page_4);
    view->setPickerMode(true);
}

void PaintWidget::onSelectCycle()
{
    selectTool(ui->tbAddLine->isChecked() ? RectangleTool : ui->tbAddRectangle->isChecked() ? EllipseTool : LineTool);
}

void PaintWidget::setToolButtons(const PaintItem *item, QToolButton *other)
{
    const QPair<QToolButton *, const char *> classes[] = { { ui->tbAddLine, "PaintLine" },
        { ui->tbPencil, "PaintPencil" }, { ui->tbAddCallout, "PaintCallout" }, { ui->tbAddRectangle, "PaintRectangle" },
        { ui->tbAddEllipse, "PaintEllipse" }, { ui->tbAddImage, "PaintImage" }, { ui->tbAddText, "PaintText" } };
    for (const auto &[button, className] : classes)
        button->setChecked(item && item->inherits(className));
    for (QToolButton *button : { ui->tbSelect, ui->tbPipette })
        button->setChecked(button == other);
    if (other != ui->tbPipette) {
        ui->lPos->clear();
        ui->lColor->clear();
    }
}

void PaintWidget::updateSettingsPage(const PaintItem *item)
{
    ui->pbAddPreset->setEnabled(item && !item->inherits("PaintPencil"));
    ui->gbPresets->setVisible(item);
    ui->stackedWidget->setCurrentWidget(!item  ? ui->page
            : item->inherits("PaintPencil")    ? ui->page_5
            : item->inherits("PaintColorItem") ? ui->linePage
            : item->inherits("PaintText")      ? ui->page_2
            : item->inherits("PaintImage")     ? ui->page_3
                                               : ui->page);
    if (!item)
        return;
    const auto show = [](const QWidgetList &widgets, bool visible) {
        for (QWidget *widget : widgets)
            widget->setVisible(visible);
    };
    const bool isCallout = item->inherits("PaintCallout");
    ui->listWidget->setVisible(isCallout);
    ui->lineSpacer->changeSize(
        20, isCallout ? 0 : 20, QSizePolicy::Minimum, isCallout ? QSizePolicy::Fixed : QSizePolicy::Expanding);
    ui->linePage->layout()->invalidate();
    show({ ui->lLineMode, ui->cbLineMode }, item->inherits("PaintLineModeObject"));
    show({ ui->lFill, ui->cbFill }, item->inherits("PaintFillObject") && !item->inherits("PaintLine"));
    show({ ui->lStyle, ui->cbLineStyle }, item->inherits("PaintLineStyleObject"));

    QList<PaintPreset> presets;
    readPaintPresets(presets);
    if (presets.isEmpty())
        ui->tbPresets->setEnabled(false);
}

void PaintWidget::onSelectionChanged(PaintItem *item)
{
    if (!item) {
        ui->stackedWidget->setCurrentWidget(ui->page);
        setToolButtons(nullptr, ui->tbSelect);
        return;
    }
    const QScopedValueRollback<bool> atWork(loading, true);
    updateSettingsPage(item);
    showItem(item);
    setToolButtons(item);
}

void PaintWidget::showItem(PaintItem *item)
{
    if (const auto *line = dynamic_cast<PaintLineModeObject *>(item))
        ui->cbLineMode->setCurrentIndex(line->mode);
    if (const auto *colors = dynamic_cast<PaintColorObject *>(item)) {
        ui->color2->setColors(colors->color, QColor());
        const bool isPencil = item->inherits("PaintPencil");
        (isPencil ? ui->sbPOpacity : ui->sbOpacity)->setValue(toPercent(colors->opacity));
        (isPencil ? ui->sbPThickness : ui->sbThickness)->setValue(colors->thickness);
    }
    if (const auto *line = dynamic_cast<PaintLineStyleObject *>(item))
        ui->cbLineStyle->setCurrentIndex(line->style);
    if (const auto *filled = dynamic_cast<PaintFillObject *>(item)) {
        ui->color2->setColors(QColor(), filled->fillColor);
        ui->cbFill->setCurrentIndex(filled->fillMode);
    }
    if (const auto *callout = qobject_cast<PaintCallout *>(item))
        selectCallout(callout->filename);
    if (const auto *text = qobject_cast<PaintText *>(item))
        showText(*text);
    if (const auto *image = qobject_cast<PaintImage *>(item)) {
        ui->sbOpacity_2->setValue(image->opacity);
        ui->cbStretch->setChecked(!image->keepRatio);
    }
}

void PaintWidget::showText(const PaintText &text)
{
    ui->cbFont->setCurrentFont(QFont(text.fontName));
    ui->color2->setColors(text.color, QColor());
    ui->sbTextOpacity->setValue(toPercent(text.opacity));
    ui->sbFontSize->setValue(text.fontSize);
    ui->tbBold->setChecked(text.isBold);
    ui->tbItalic->setChecked(text.isItalic);
    ui->tbStrike->setChecked(text.isStrike);
    ui->tbUnderline->setChecked(text.isUnderline);
    ui->teText->setPlainText(text.text);
    ui->teText->selectAll(); // so that typing replaces it
    (text.alignment == Qt::AlignRight            ? ui->tbAlign3
            : text.alignment == Qt::AlignHCenter ? ui->tbAlign2
                                                 : ui->tbAlign1)
        ->setChecked(true);
    ui->cbShadow->setChecked(text.useShadow);
    ui->cpShadowColor->setCurrentColor(text.shadowColor);
    ui->sbShadowBlur->setValue(text.shadowBlur);
    ui->sbShadowOffsetX->setValue(text.shadowOffsetX);
    ui->sbShadowOffsetY->setValue(text.shadowOffsetY);
    ui->cbOutline->setChecked(text.useOutline);
    ui->sbOutlineSize->setValue(text.outlineSize);
    ui->cpOutlineColor->setCurrentColor(text.outlineColor);
    ui->cpBackColor->setCurrentColor(text.backColor);
    ui->cbBack->setChecked(text.useBackColor);
}

void PaintWidget::selectCallout(const QString &file)
{
    for (int row = 0; row < ui->listWidget->count(); ++row) {
        if (ui->listWidget->item(row)->data(Qt::UserRole) == file)
            return ui->listWidget->setCurrentRow(row);
    }
}

void PaintWidget::onPositionChanged(const QPoint &pixel)
{
    const bool inside = QRect(QPoint(), view->imageSize()).contains(pixel);
    ui->lPos->setText(inside ? tr("X: %1, Y: %2").arg(pixel.x()).arg(pixel.y()) : QString());
    const QColor color = inside ? view->pickColor(pixel) : QColor();
    ui->lColor->setText(color.isValid() ? tr("R: %1, G: %2, B: %3 [#%4]")
                                              .arg(color.red())
                                              .arg(color.green())
                                              .arg(color.blue())
                                              .arg(color.rgb() & RGB_MASK, 6, 16)
                                        : QString());
}

void PaintWidget::onClicked(const QPoint &pixel)
{
    const QColor color = view->pickColor(pixel);
    if (QGuiApplication::keyboardModifiers() & Qt::AltModifier)
        ui->color2->setColors(QColor(), color);
    else
        ui->color2->setColors(color, QColor());
}

// ---- Items ----

PaintItem *PaintWidget::createItem()
{
    PaintItem *item = newPaintItem(tool, imageFile);
    if (auto *colors = dynamic_cast<PaintColorObject *>(item)) {
        const bool isPencil = tool == PencilTool;
        colors->color = ui->color2->first();
        colors->opacity = toAlpha((isPencil ? ui->sbPOpacity : ui->sbOpacity)->value());
        colors->thickness = (isPencil ? ui->sbPThickness : ui->sbThickness)->value();
    }
    if (auto *line = dynamic_cast<PaintLineModeObject *>(item))
        line->mode = ui->cbLineMode->currentIndex();
    if (auto *filled = dynamic_cast<PaintFillObject *>(item)) {
        filled->fillColor = ui->color2->second();
        filled->fillMode = ui->cbFill->currentIndex();
    }
    if (auto *line = dynamic_cast<PaintLineStyleObject *>(item))
        line->style = ui->cbLineStyle->currentIndex();
    if (auto *callout = qobject_cast<PaintCallout *>(item); callout && ui->listWidget->currentItem())
        callout->loadSvg(ui->listWidget->currentItem()->data(Qt::UserRole).toString());
    if (auto *image = qobject_cast<PaintImage *>(item)) {
        if (image->image.isNull()) {
            delete item;
            return nullptr;
        }
        image->opacity = ui->sbOpacity_2->value();
        image->keepRatio = !ui->cbStretch->isChecked();
        image->setRect(QRect(QPoint(), insertedSize(*image)));
    }
    if (auto *text = qobject_cast<PaintText *>(item)) {
        text->setEffects(textEffects());
        applyFont(*text);
        if (const QString typed = ui->teText->toPlainText(); !typed.isEmpty())
            text->setText(typed);
        text->setColor(ui->color2->first());
        ui->teText->setFocus();
    }
    return item;
}

void PaintWidget::applyFont(PaintText &text) const
{
    text.setFont({ ui->cbFont->currentFont().family(), int(ui->sbFontSize->value()), ui->tbBold->isChecked(),
        ui->tbItalic->isChecked(), ui->tbUnderline->isChecked(), ui->tbStrike->isChecked() });
    text.setOpacity(toAlpha(ui->sbTextOpacity->value()));
    text.setAlignment(ui->tbAlign1->isChecked() ? Qt::AlignLeft
            : ui->tbAlign3->isChecked()         ? Qt::AlignRight
                                                : Qt::AlignHCenter);
}

PaintTextEffects PaintWidget::textEffects() const
{
    PaintTextEffects effects;
    effects.useBackColor = ui->cbBack->isChecked();
    effects.backColor = ui->cpBackColor->currentColor();
    effects.useOutline = ui->cbOutline->isChecked();
    effects.useShadow = ui->cbShadow->isChecked();
    effects.outlineSize = ui->sbOutlineSize->value();
    effects.outlineColor = ui->cpOutlineColor->currentColor();
    effects.shadowColor = ui->cpShadowColor->currentColor();
    effects.shadowBlur = ui->sbShadowBlur->value();
    effects.shadowOffsetX = ui->sbShadowOffsetX->value();
    effects.shadowOffsetY = ui->sbShadowOffsetY->value();
    return effects;
}

// ---- Inserted pictures ----

void PaintWidget::onAddImage()
{
    const QPointer<PaintWidget> alive = this;
    const QString chosen = QFileDialog::getOpenFileName(
        this, tr("Choose an image"), QString(), tr("Images") + " (*.png *.jpg *.tif *.bmp *.gif)");
    if (!alive)
        return;
    imageFile = chosen;
    ui->tbAddImage->setChecked(false);
    if (chosen.isEmpty())
        return;
    const PaintToolKind before = std::exchange(tool, ImageTool);
    if (auto *image = static_cast<PaintImage *>(createItem()))
        placeNewImage(image);
    else
        tool = before;
}

// Of a picture that would cover much of the painted one, the longer side becomes 200.
QSize PaintWidget::insertedSize(const PaintImage &image) const
{
    const qreal ratio = devicePixelRatioF();
    int width = int(image.image.width() / ratio), height = int(image.image.height() / ratio);
    const QSize room = view->imageSize();
    if (width && height && (room.width() / 2 < width || room.height() / 2 < height)) {
        if (qint64(width) * 200 / height <= 200) {
            width = int(qint64(width) * 200 / height);
            height = 200;
        } else {
            height = int(qint64(height) * 200 / width);
            width = 200;
        }
    }
    return QSize(qMax(width, 1), qMax(height, 1));
}

void PaintWidget::placeNewImage(PaintImage *image)
{
    const QPoint center = view->visibleItemRect().center();
    const QSize size = insertedSize(*image);
    image->setRect(QRect(center - QPoint(size.width() / 2, size.height() / 2), size));
    tool = ImageTool;
    view->addItem(image);
}

void PaintWidget::onImageSetPosition()
{
    changeItem<PaintImage>([this](PaintImage &image) { moveSelectedImage(image, ui->cbPosition->currentIndex()); });
    ui->cbPosition->setCurrentIndex(-1);
    ui->sbMarginX->setValue(0);
    ui->sbMarginY->setValue(0);
}

void PaintWidget::moveSelectedImage(PaintImage &image, int position)
{
    const int roomX = int(view->imageSize().width() / devicePixelRatioF());
    const int roomY = int(view->imageSize().height() / devicePixelRatioF());
    const QSize size = image.boundingRect().size();
    const int right = roomX - size.width(), bottom = roomY - size.height();
    const QPoint center(roomX / 2 - size.width() / 2, roomY / 2 - size.height() / 2);
    const QPoint corners[] = { { 0, 0 }, { right, 0 }, center, { 0, bottom }, { right, bottom } };
    if (uint(position) < std::size(corners))
        image.setRect(QRect(corners[position] + QPoint(ui->sbMarginX->value(), ui->sbMarginY->value()), size));
}

#include "moc_paintwidget.cpp"
