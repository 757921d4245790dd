/*
 * Runs the drawing panel, between the view that holds the drawn items and the controls that
 * describe them. Choosing a tool creates a short-lived item, whose class decides which button is
 * down and which settings page shows. Selecting an item in the view takes the same path and also
 * copies the item's values into the controls. setImage() puts the picture into the view and keeps
 * it for result(), which combines it with the items. restoreSettings() reads the view's image
 * size, so the picture has to be there first.
 */
#include "tools/paint/paintwidget.h"
#include "ui_paintwidget.h"

#include "core/appsettings.h"
#include "core/pathparts.h"
#include "core/settingshelper.h"
#include "tools/paint/paintcallout.h"
#include "tools/paint/paintedpicture.h"
#include "tools/paint/paintimage.h"
#include "tools/paint/paintpresets.h"
#include "tools/paint/paintshapes.h"
#include "tools/paint/painttext.h"
#include "views/picture/firstsize.h"

#include <QScopedValueRollback>

PaintWidget::PaintWidget(QWidget *parent)
    : QWidget(parent)
    , ui(std::make_unique<Ui::PaintWidgetClass>())
{
    ui->setupUi(this);
    view = ui->preview->view();
    connect(view, &PaintBitmapView::selectionChanged, this, &PaintWidget::onSelectionChanged);
    connect(view, &PaintBitmapView::positionChanged, this, &PaintWidget::onPositionChanged);
    connect(view, &PaintBitmapView::clicked, this, &PaintWidget::onClicked);
    // The zoom comes in hundredths of a percent: 10000 shows as 100%.
    connect(view, &MyBitmapView::zoomChanged, this,
        [this](int zoom) { ui->lInfo->setText(QString("%1%").arg(zoom / 100)); });
    connectTools();
    connectItemControls();
    prepareControls();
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
    ui->splitter->setSizes({ 0, width() }); // as little as the settings need
}

PaintWidget::~PaintWidget() = default;

// ---- Picture and settings ----

void PaintWidget::setImage(const QString &fileName, const Bitmap &bitmap)
{
    emit titleChangeRequest(tr("Draw [%1]").arg(PathParts(fileName).fileName()));
    // The picture is kept as it came, since result() works from it, while the view may show an
    // sRGB copy.
    picture = bitmap;
    pictureFile = fileName;
    view->setFit(MyBitmapView::FitLarger);
    view->setBitmap(QString(), AppSettings::instance()->forceIccConvert ? bitmap : bitmap.toSrgb(), ZovFileInfo());
}

bool PaintWidget::isModified() const
{
    return view->hasItems();
}

Bitmap PaintWidget::result() const
{
    QList<PaintItem *> drawn = view->paintItems();
    // A text that is still null shows its invitation in the view, which mustn't end up in the
    // finished picture.
    const auto onlyInvites = [](const PaintItem *item) {
        const auto *text = qobject_cast<const PaintText *>(item);
        return text && text->text.isNull();
    };
    drawn.erase(std::remove_if(drawn.begin(), drawn.end(), onlyInvites), drawn.end());
    return paintedPicture(picture, drawn, devicePixelRatioF());
}

void PaintWidget::restoreSettings(SettingsHelper &helper)
{
    const QColor grey(128, 128, 128);
    // Each entry ties a control to its key and, where given, to its first value. The keys stand in
    // the user's saved settings, so a renamed one loses what was stored under it.
    helper.pairs = { { ui->splitter, "splitter1" }, { ui->sbOpacity_2, "imageOpacity", 100 },
        { ui->cbStretch, "imageStretch", false }, { ui->sbOpacity, "opacity", 100 }, { ui->cbFill, "fill", 0 },
        { ui->cbLineMode, "lineMode", 0 }, { ui->cbLineStyle, "lineStyle", 0 }, { ui->sbPOpacity, "Popacity", 100 },
        { ui->teText, "text", "" }, { ui->tbBold, "fontBold", false }, { ui->tbItalic, "fontItalic", false },
        { ui->tbUnderline, "fontUnderline", false }, { ui->tbStrike, "fontStrike", false },
        { ui->sbTextOpacity, "fontOpacity", 100 }, { ui->cbBack, "back", false },
        { ui->cpBackColor, "backColor", QColor(Qt::white) }, { ui->cbOutline, "outline", false },
        { ui->cpOutlineColor, "outlineColor", grey }, { ui->cbShadow, "shadow", false },
        { ui->cpShadowColor, "shadowColor", QColor(Qt::black) } };
    const std::tuple<QWidget *, const char *, int> sizes[] = { { ui->sbThickness, "thickness", 2 },
        { ui->sbPThickness, "Pthickness", 2 }, { ui->sbFontSize, "fontSize", 24 },
        { ui->sbOutlineSize, "outlineSize", 2 }, { ui->sbShadowBlur, "shadowBlur", 4 },
        { ui->sbShadowOffsetX, "shadowX", 2 }, { ui->sbShadowOffsetY, "shadowY", 2 } };
    // These first values are fitted to the picture, measured in logical pixels: 3000 pixels at a
    // ratio of 2 count as 1500.
    for (const auto &[control, key, usual] : sizes)
        helper.addFittedPair({ control, key, firstSize(usual, view->imageSize() / devicePixelRatioF()) });
    // The pairs have to be complete here. The two main colours, the font family and the alignment
    // have none and are read by hand below, under the same keys that saveSettings() writes.
    restoreDialogState(helper, window());
    ui->color2->setColors(helper.readColor("color1", Qt::black), helper.readColor("color2", Qt::white));
    const QString family = helper.settings().value("fontName", "Arial").toString();
    // A font that isn't in the list gives -1, and the box keeps its present choice.
    if (const int row = ui->cbFont->findText(family, Qt::MatchFixedString); row >= 0)
        ui->cbFont->setCurrentIndex(row);
    const int alignment = helper.settings().value("fontAlign", 1).toInt();
    (alignment == 0 ? ui->tbAlign1 : alignment == 2 ? ui->tbAlign3 : ui->tbAlign2)->setChecked(true);
    ui->teText->selectAll();
}

void PaintWidget::saveSettings(SettingsHelper &helper)
{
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
    // Only asked for its class, and deleted on return; it never becomes part of the drawing.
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
    // Goes by the button that is down: line, rectangle, ellipse and back to line. Any other tool
    // leads to the line.
    selectTool(ui->tbAddLine->isChecked() ? RectangleTool : ui->tbAddRectangle->isChecked() ? EllipseTool : LineTool);
}

void PaintWidget::setToolButtons(const PaintItem *item, QToolButton *other)
{
    // The names must match the classes exactly, as inherits() compares text and the compiler can't
    // check them.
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
    // A pencil is a PaintColorItem too, so it has to be asked for first, or it would get the line
    // page.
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
    // With a callout the list is shown and the spacer shrinks to nothing; otherwise the spacer
    // expands in the list's place.
    ui->lineSpacer->changeSize(
        20, isCallout ? 0 : 20, QSizePolicy::Minimum, isCallout ? QSizePolicy::Fixed : QSizePolicy::Expanding);
    // A spacer altered by changeSize() takes effect only once its layout is invalidated.
    ui->linePage->layout()->invalidate();
    // inherits() also knows the further bases of a Q_OBJECT class, so a PaintLine answers to
    // PaintLineModeObject here.
    show({ ui->lLineMode, ui->cbLineMode }, item->inherits("PaintLineModeObject"));
    show({ ui->lFill, ui->cbFill }, item->inherits("PaintFillObject") && !item->inherits("PaintLine"));
    show({ ui->lStyle, ui->cbLineStyle }, item->inherits("PaintLineStyleObject"));

    if (readPaintPresets().isEmpty())
        ui->tbPresets->setEnabled(false);
}

void PaintWidget::onSelectionChanged(PaintItem *item)
{
    if (!item) {
        ui->stackedWidget->setCurrentWidget(ui->page);
        setToolButtons(nullptr, ui->tbSelect);
        return;
    }
    // Filling the controls can make them emit their change signals. `loading` marks that time, and
    // its earlier value returns at the end of the scope, whichever way it is left.
    const QScopedValueRollback<bool> atWork(loading, true);
    updateSettingsPage(item);
    showItem(item);
    setToolButtons(item);
}

void PaintWidget::showItem(PaintItem *item)
{
    // The tests aren't exclusive: a PaintLine passes this one and also those for style and fill,
    // and each fills its own controls.
    if (const auto *line = dynamic_cast<PaintLineModeObject *>(item))
        ui->cbLineMode->setCurrentIndex(line->mode);
    if (const auto *colors = dynamic_cast<PaintColorObject *>(item)) {
        // The invalid QColor stands for the colour that this part of the item has no value for; a
        // fill colour follows separately below.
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
        // An image's opacity goes in as it is, while those of coloured items and texts pass
        // through toPercent().
        ui->sbOpacity_2->setValue(image->opacity);
        // The box says the opposite of the field: checked means that the ratio isn't kept.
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
    // A null text gives an empty box, as the invitation is drawn by the item alone.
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
    // A file that isn't in the list leaves the present row selected.
    for (int row = 0; row < ui->listWidget->count(); ++row) {
        if (ui->listWidget->item(row)->data(Qt::UserRole) == file)
            return ui->listWidget->setCurrentRow(row);
    }
}

void PaintWidget::onPositionChanged(const QPoint &pixel)
{
    // The rectangle starts at 0, so in a picture 100 wide the last x is 99. Outside it no colour
    // is picked and both labels go empty.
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
    // A plain click sets the first colour, and Alt or Shift the second; the invalid QColor marks
    // the one that isn't meant.
    const QColor color = view->pickColor(pixel);
    // Most window managers keep Alt+click for themselves.
    if (QGuiApplication::keyboardModifiers() & (Qt::AltModifier | Qt::ShiftModifier))
        ui->color2->setColors(QColor(), color);
    else
        ui->color2->setColors(color, QColor());
}

#include "moc_paintwidget.cpp"
