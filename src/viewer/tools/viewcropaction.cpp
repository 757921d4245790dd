#include "viewer/tools/viewcropaction.h"

#include "core/viewsettings.h"
#include "viewer/tools/toolprocesses.h"
#include "views/edit/bitmapviewprocess.h"
#include "views/edit/dlgcropsize.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"

#include <QScopedValueRollback>

static BitmapProcessCrop cropOfSelection(const MyBitmapView *view)
{
    BitmapProcessCrop crop;
    crop.angle = view->selectionAngle();
    crop.rect = view->selectionRect();
    return crop;
}

// One is wide, and the other upright.
static bool isAcross(const QSize &frame, const QSize &photo)
{
    return qint64(frame.width() - frame.height()) * (photo.width() - photo.height()) < 0;
}

static void setSilently(QSpinBox *spin, int value)
{
    const QSignalBlocker blocker(spin);
    spin->setValue(value);
}

void cropToSelection(BitmapViewProcess &edit)
{
    BitmapProcessCrop crop = cropOfSelection(edit.view());
    edit.apply(crop);
    edit.commit();
}

ViewCropAction::ViewCropAction(MyView *host, BitmapUndoStack *undoStack, QWidget *parent)
    : ViewAction(host, undoStack, parent)
    , ruleBefore(view->selectionRule())
{
    setViewMode(MyBitmapView::SelectionMode | MyBitmapView::RotationHandle
        | (ViewSettings::instance()->highlightSelection ? MyBitmapView::ShadeOutsideSelection : 0));
    addSelectionFields();
    addCommands();
    loadPresets();

    if (view->selectionRect().isEmpty()) {
        const QSize image = view->imageSize();
        const bool portrait = image.width() < image.height();
        showSize(portrait ? image.transposed() : image);
        if (portrait)
            view->swapSelectionRatio();
    }
    showSelection();

    connect(view, &MyBitmapView::selectionChanged, this, &ViewCropAction::onSelectionChanged);
    connect(view, &MyBitmapView::selectionMoved, this, &ViewCropAction::showSelection);
    connect(view, &MyBitmapView::selectionChangedEnd, this, &ViewCropAction::showSelection);
    connect(view, &MyBitmapView::imageLoaded, this, &ViewCropAction::showSelection);
    connect(host, &MyView::loaded, this, &ViewCropAction::onPhotoLoaded);
    connect(ratioChoice, qOverload<int>(&QComboBox::currentIndexChanged), this, &ViewCropAction::onChoiceChanged);
    chooseFirstEntry();
}

ViewCropAction::~ViewCropAction()
{
    ViewSettings::instance()->cropType = ratioChoice->currentIndex();
    view->setSelectionRule(ruleBefore);
}

void ViewCropAction::addSelectionFields()
{
    ratioChoice = new QComboBox(this);
    ratioChoice->setMaxVisibleItems(50);
    addWidget(ratioChoice);
    QPushButton *editButton = addButton("...", [this] { onEdit(); });
    editButton->setMaximumWidth(42);
    editButton->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    addSeparator();

    xSpin = addSpinBox(0, 99999, 0);
    xSpin->setToolTip(tr("Selection horizontal position"));
    ySpin = addSpinBox(0, 99999, 0);
    ySpin->setToolTip(tr("Selection vertical position"));
    addLabel("-- ");
    widthSpin = addSpinBox(1, 99999, 1);
    QToolButton *swap = addToolButton(QString(), tr("Swap selection width and height"));
    swap->setText("<>");
    connect(swap, &QToolButton::clicked, this, &ViewCropAction::onSwap);
    heightSpin = addSpinBox(1, 99999, 1);

    // The view answers with what fits, which would overwrite a number that is half typed.
    for (QSpinBox *spin : { xSpin, ySpin, widthSpin, heightSpin })
        spin->setKeyboardTracking(false);
    for (QSpinBox *spin : { xSpin, ySpin })
        connect(spin, qOverload<int>(&QSpinBox::valueChanged), this, &ViewCropAction::onSpinPosChanged);
    for (QSpinBox *spin : { widthSpin, heightSpin })
        connect(spin, qOverload<int>(&QSpinBox::valueChanged), this, [this, spin] { onSpinChanged(spin); });
}

void ViewCropAction::addCommands()
{
    QToolButton *grid = addToolButton("cmd_showGrid.png", tr("Show selection grid"));
    grid->setCheckable(true);
    grid->setChecked(view->guideLines() == MyBitmapView::Thirds);
    connect(grid, &QToolButton::toggled, this,
        [this](bool on) { view->setGuideLines(on ? MyBitmapView::Thirds : MyBitmapView::NoGuides); });
    connect(addToolButton("cmd_centerSelection.png", tr("Center selection")), &QToolButton::clicked, this,
        &ViewCropAction::onCenter);
    addSeparator();

    cropButton = addButton(tr("Crop"), [this] { apply(); });
    saveAsButton = addButton(tr("Save selection as..."), [this] { requestSave(true); });
    saveNextButton = addButton(tr("Crop, Save && Next"), [this] { requestSave(false); });
    addButton(tr("Cancel"), [this] { deleteLater(); });
}

void ViewCropAction::loadPresets()
{
    const QSignalBlocker blocker(ratioChoice);
    presets.clear();
    ratioChoice->clear();
    ratioChoice->addItem(QCoreApplication::translate("MenuView", "Free"));
    ratioChoice->addItem(QCoreApplication::translate("MenuView", "Fixed ratio"));
    for (const CropSize &preset : loadCropSizes()) {
        if (!preset.visible)
            continue;
        presets.append(preset);
        ratioChoice->addItem(preset.displayText());
    }
}

// The ratio that the view already has, else the entry of the last time.
void ViewCropAction::chooseFirstEntry()
{
    int width = 0, height = 0;
    view->customRatio(width, height);
    for (int i = 0; width && height && i < presets.size(); ++i) {
        if (presets[i].unit == CropSize::Ratio && presets[i].width == width && presets[i].height == height)
            return ratioChoice->setCurrentIndex(FirstPresetEntry + i);
    }
    view->setSelectionRatioPreset(0);
    if (const int last = ViewSettings::instance()->cropType; last >= 0 && last < ratioChoice->count())
        ratioChoice->setCurrentIndex(last);
}

const CropSize *ViewCropAction::chosenPreset() const
{
    const int index = ratioChoice->currentIndex() - FirstPresetEntry;
    return index >= 0 ? &presets[index] : nullptr;
}

void ViewCropAction::applyPreset(const CropSize &preset)
{
    showSize(preset.sizeInPixels(view->imageSize(), view->bitmap().xDpi(), view->bitmap().yDpi()));
    if (preset.unit == CropSize::Ratio)
        view->setSelectionRatio(widthSpin->value(), heightSpin->value(), true);
    else
        view->setSelectionSize(widthSpin->value(), heightSpin->value(), true, true);
}

void ViewCropAction::showEntry(int entry)
{
    const QSignalBlocker blocker(ratioChoice);
    ratioChoice->setCurrentIndex(entry);
}

void ViewCropAction::showSize(const QSize &size)
{
    setSilently(widthSpin, size.width());
    setSilently(heightSpin, size.height());
}

void ViewCropAction::showSelection()
{
    const QRect selection = view->selectionRect();
    for (QPushButton *button : { cropButton, saveAsButton, saveNextButton })
        button->setEnabled(!selection.isEmpty());
    if (selection.isEmpty())
        return;
    setSilently(xSpin, selection.x());
    setSilently(ySpin, selection.y());
    showSize(selection.size());
}

QSize ViewCropAction::typedSize() const
{
    return QSize(widthSpin->value(), heightSpin->value());
}

void ViewCropAction::onChoiceChanged(int entry)
{
    if (!view->hasImage())
        return;
    const QScopedValueRollback<bool> guard(updating, true);
    isTurned = false;
    if (const CropSize *preset = chosenPreset())
        applyPreset(*preset);
    else if (entry == FixedRatioEntry)
        view->setSelectionRatio(widthSpin->value(), heightSpin->value(), true);
    else
        view->setSelectionRatioPreset(0);
    showSelection();
}

void ViewCropAction::onSpinChanged(const QSpinBox *changed)
{
    const QScopedValueRollback<bool> guard(updating, true);
    const CropSize *preset = chosenPreset();
    const QSize typed = typedSize();
    const QSize fitting = typed.boundedTo(view->imageSize());
    if (!preset) {
        if (ratioChoice->currentIndex() == FixedRatioEntry)
            view->setSelectionRatio(fitting.width(), fitting.height(), false, changed == widthSpin ? 1 : 2);
        else
            view->setSelectionSize(fitting.width(), fitting.height(), false, false);
        return;
    }
    const QSize numbers(int(preset->width), int(preset->height));
    const bool isRatio = preset->unit == CropSize::Ratio;
    if (isRatio)
        view->setSelectionRatio(numbers.width(), numbers.height(), true);
    else
        view->setSelectionSize(typed.width(), typed.height(), true, true);
    if (typed != numbers && typed != numbers.transposed())
        showEntry(isRatio ? FixedRatioEntry : FreeEntry);
}

void ViewCropAction::onSpinPosChanged()
{
    view->moveSelectionTo(xSpin->value(), ySpin->value());
    showSelection();
}

void ViewCropAction::onSelectionChanged()
{
    showSelection();
    if (updating || view->selectionRect().isEmpty())
        return;
    int width = 0, height = 0;
    bool isRatio = false;
    const CropSize *preset = chosenPreset();
    if (!view->selectionSizeForRatio(width, height, isRatio))
        showEntry(FreeEntry);
    else if (!isRatio || !preset || preset->unit != CropSize::Ratio)
        showEntry(FixedRatioEntry);
}

void ViewCropAction::onSwap()
{
    showSize(typedSize().transposed());
    view->swapSelectionRatio();
    showSelection();
}

void ViewCropAction::onCenter()
{
    const QScopedValueRollback<bool> guard(updating, true);
    const QSize size = view->selectionRect().size();
    const QSize room = view->imageSize() - size;
    view->setSelection(QRect(QPoint(room.width() / 2, room.height() / 2), size));
}

void ViewCropAction::onEdit()
{
    QPointer<DlgCropSize> dialog = new DlgCropSize(this);
    if (dialog->editPresets()) {
        loadPresets();
        onChoiceChanged(FreeEntry);
    }
    delete dialog;
}

void ViewCropAction::apply()
{
    BitmapProcessCrop crop = cropOfSelection(view);
    if (!crop.rect.isEmpty())
        finish(crop);
}

void ViewCropAction::cancel()
{
    const QRect frame = view->selectionRect();
    isTurned = isAcross(frame.size(), view->imageSize()) || (isTurned && !isAcross(frame.size(), lastFrame.size()));
    lastFrame = frame;
    lastEntry = ratioChoice->currentIndex();
}

// The view has given the next photo the same frame. A chosen size stays chosen, and turns with the photo.
void ViewCropAction::onPhotoLoaded()
{
    if (lastEntry == FreeEntry || view->selectionRect().isEmpty())
        return;
    const QScopedValueRollback<bool> guard(updating, true);
    showEntry(lastEntry);
    const CropSize *preset = chosenPreset();
    QSize size = lastFrame.size();
    if (preset && preset->unit != CropSize::Ratio)
        size = preset->sizeInPixels(view->imageSize(), view->bitmap().xDpi(), view->bitmap().yDpi());
    const bool stays = isTurned || (preset && preset->unit == CropSize::Pixel);
    if (isAcross(size, stays ? lastFrame.size() : view->imageSize()))
        size.transpose();
    const bool hasTurned = isAcross(size, lastFrame.size());
    view->setSelectionOrientation(size.width() < size.height() ? ViewSelection::Portrait : ViewSelection::Landscape);
    view->setSelection(QRect(hasTurned ? QPoint(lastFrame.y(), lastFrame.x()) : lastFrame.topLeft(), size));
}

void ViewCropAction::requestSave(bool saveAs)
{
    Bitmap cropped;
    cropOfSelection(view).process(cropped, view->bitmap(), QRect());
    emit saveRequested(cropped, saveAs, !saveAs);
}

#include "moc_viewcropaction.cpp"
