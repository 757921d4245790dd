// What the buttons, the controls and the keys do.
#include "tools/paint/paintwidget.h"
#include "ui_paintwidget.h"

#include "core/icons.h"
#include "tools/paint/paintcallout.h"
#include "tools/paint/paintimage.h"
#include "tools/paint/paintshapes.h"
#include "tools/paint/painttext.h"
#include "widgets/commands/commandinfo.h"
#include "widgets/commands/shortcutmanager.h"
#include "widgets/formbinder.h"

#include <QButtonGroup>
#include <QPainter>
#include <QShortcut>

void PaintWidget::prepareControls()
{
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
}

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
    const QObject *control = sender();
    const auto joined = control == ui->teText             ? PaintBitmapView::Always
        : qobject_cast<const QAbstractSpinBox *>(control) ? PaintBitmapView::Soon
                                                          : PaintBitmapView::Never;
    view->changeCurrentItem([&] { change(*item); }, control, joined);
}

void PaintWidget::connectItemControls()
{
    connect(ui->color2, &Paint2ColorsButton::colorChanged, this, [this](const QColor &first, const QColor &second) {
        changeItem<PaintItem>([&](PaintItem &item) {
            if (auto *filled = dynamic_cast<PaintFillObject *>(&item))
                filled->fillColor = second;
            if (auto *colors = dynamic_cast<PaintColorObject *>(&item))
                colors->color = first;
            if (auto *text = qobject_cast<PaintText *>(&item))
                text->setColor(first);
        });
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

void PaintWidget::onImageSetPosition()
{
    changeItem<PaintImage>([this](PaintImage &image) { moveSelectedImage(image, ui->cbPosition->currentIndex()); });
    ui->cbPosition->setCurrentIndex(-1);
    ui->sbMarginX->setValue(0);
    ui->sbMarginY->setValue(0);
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
    for (QAbstractSpinBox *box : findChildren<QAbstractSpinBox *>())
        box->installEventFilter(this);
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

// Fields keep the undo key for themselves. But a size is a step of the drawing, and the text field has the focus after
// each new text: once it has nothing left to take back, the key is the drawing's.
bool PaintWidget::eventFilter(QObject *object, QEvent *event)
{
    const bool isUndo
        = event->type() == QEvent::ShortcutOverride && static_cast<QKeyEvent *>(event)->matches(QKeySequence::Undo);
    if (!isUndo || (object == ui->teText && ui->teText->document()->isUndoAvailable()))
        return QWidget::eventFilter(object, event);
    event->ignore();
    return true;
}

static QPixmap swatch(const QSize &size, const std::function<void(QPainter &)> &draw)
{
    const qreal ratio = qApp->devicePixelRatio();
    QPixmap pixmap(size * ratio);
    pixmap.setDevicePixelRatio(ratio);
    pixmap.fill(Qt::transparent);
    QPainter painter(&pixmap);
    draw(painter);
    return pixmap;
}

void PaintWidget::fillLineModes()
{
    for (const int mode :
        { PaintLineModeObject::PlainLine, PaintLineModeObject::ArrowAtEnd, PaintLineModeObject::ArrowsAtBothEnds }) {
        const QIcon icon = swatch(QSize(80, 14), [mode, ink = palette().text()](QPainter &painter) {
            painter.setRenderHint(QPainter::Antialiasing);
            painter.setPen(Qt::NoPen);
            painter.setBrush(ink);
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
        const QIcon icon = swatch(QSize(80, 14), [style, ink = palette().text()](QPainter &painter) {
            painter.setPen(QPen(ink, 2, style, Qt::SquareCap, Qt::BevelJoin));
            painter.drawLine(2, 7, 78, 7);
        });
        ui->cbLineStyle->addItem(icon, QString());
    }
}

void PaintWidget::fillFillModes()
{
    ui->cbFill->setIconSize(QSize(30, 14));
    for (int mode = 0; mode < ui->cbFill->count(); ++mode) {
        const QIcon icon = swatch(QSize(30, 14), [mode, ink = palette().color(QPalette::Text)](QPainter &painter) {
            painter.setPen(mode == PaintFillObject::FillOnly ? QColor(Qt::transparent) : ink);
            painter.setBrush(mode == PaintFillObject::ContourOnly ? QBrush(Qt::NoBrush) : QBrush(Qt::red));
            painter.drawRect(4, 4, 22, 6);
        });
        ui->cbFill->setItemIcon(mode, icon);
    }
    ui->cbFill->setMinimumWidth(ui->cbFill->sizeHint().width()); // as a column of least width would cut its text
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
        row->setIcon(QPixmap::fromImage(drawing.scaled(96, 96, Qt::KeepAspectRatio, Qt::SmoothTransformation)));
        row->setData(Qt::UserRole, file.filePath());
    }
    ui->listWidget->setCurrentRow(0);
}
