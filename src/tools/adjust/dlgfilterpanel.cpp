#include "tools/adjust/dlgfilterpanel.h"

#include "core/recordstream.h"
#include "libzov/ops/zovops.h"
#include "tools/actions/actionregistry.h"
#include "tools/actions/dlgconvertpanel.h"
#include "tools/actions/firstvalues.h"
#include "tools/actions/simpleactions.h"
#include "tools/adjust/actionprocess.h"
#include "tools/adjust/dlgprocess.h"

#include <QGroupBox>
#include <QScrollArea>
#include <QScrollBar>
#include <QTreeWidget>

// By the names that presets store.
static const char *const effectNames[] = { "Mono Mixer", "Saturation", "Average", "Blur", "Enhance detail",
    "Enhance edges", "Enhance focus", "Focus restoration", "Gaussian blur", "Maximum", "Median box", "Median cross",
    "Minimum", "Sharpen", "Soften", "Unsharp Mask", "Add mask", "Add noise", "Band", "Bloom", "Border", "Border 3D",
    "Crystallize", "De-interlace", "Edge detect", "Emboss", "Emboss more", "Fantasy", "Halftone", "Inner Frame", "Lens",
    "Mosaic", "Oil painting", "Oil painting 2", "Photo Spread", "Pointillize", "Reduce noise", "Retro", "Shear",
    "Slice", "Spread", "Swirl", "Symmetry", "Tile", "Waves" };

// The batch has no such action.
static const ProcessConvertIntValue::Row blurMoreRow
    = { ProcessBase::Blur, QT_TRANSLATE_NOOP("Convert", "Blur more"), "-bluremore",
          [](ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *, int radius) {
              return zovStackBlur(source, target, qBound(1, radius, 254));
          },
          0, 100, nullptr };

static ProcessBase *blurMore()
{
    static ProcessConvertIntValue action(blurMoreRow);
    action.category = blurMoreRow.category;
    return &action;
}

DlgFilterPanel::DlgFilterPanel()
    : registry(std::make_shared<ActionRegistry>())
    , twList(new QTreeWidget(this))
{
    auto *listBox = new QGroupBox(QCoreApplication::translate("DlgFilter", "Effect list"), this);
    auto *optionsBox = new QGroupBox(QCoreApplication::translate("DlgFilter", "Parameters"), this);
    auto *row = new QHBoxLayout(this);
    row->addWidget(listBox, 1);
    row->addWidget(optionsBox, 2);
    auto *listLayout = new QVBoxLayout(listBox);
    listLayout->addWidget(twList);
    // Some effects have more options than a laptop's screen has room for below the previews.
    scrollArea = new QScrollArea(optionsBox);
    scrollArea->setFrameShape(QFrame::NoFrame);
    scrollArea->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    scrollArea->setWidgetResizable(true);
    auto *options = new QWidget;
    scrollArea->setWidget(options);
    for (QWidget *background : { scrollArea->viewport(), options })
        background->setAutoFillBackground(false);
    (new QVBoxLayout(optionsBox))->addWidget(scrollArea);
    optionsLayout = new QVBoxLayout(options);
    optionsLayout->setContentsMargins(0, 0, 0, 0);
    optionsLayout->addStretch();

    twList->setHeaderHidden(true);
    twList->setAlternatingRowColors(true);
    twList->setUniformRowHeights(true);
    fillList();
    connect(twList, &QTreeWidget::itemSelectionChanged, this, &DlgFilterPanel::onSelectionChanged);
}

void DlgFilterPanel::fillList()
{
    QList<ProcessBase *> effects = { blurMore() };
    for (ProcessBase *action : registry->actions()) {
        const auto hasName = [action](const char *name) { return !strcmp(name, action->name()); };
        if (std::any_of(std::begin(effectNames), std::end(effectNames), hasName))
            effects << action;
    }
    std::sort(effects.begin(), effects.end(), actionNameLess);

    auto *map = new QTreeWidgetItem(twList, { tr("Map") });
    auto *filters = new QTreeWidgetItem(twList, { tr("Filter") });
    auto *others = new QTreeWidgetItem(twList, { tr("Misc") });
    for (ProcessBase *effect : qAsConst(effects)) {
        const bool isFilter = effect->category == ProcessBase::Blur || effect->category == ProcessBase::Enhance;
        QTreeWidgetItem *group = effect->category == ProcessBase::Adjust ? map : isFilter ? filters : others;
        auto *item = new QTreeWidgetItem(group, { actionTitle(effect) });
        item->setData(0, Qt::UserRole, QVariant::fromValue(effect));
    }
    twList->expandAll();
}

const ProcessBase *DlgFilterPanel::selectedAction() const
{
    const QList<QTreeWidgetItem *> selected = twList->selectedItems();
    return selected.size() == 1 ? selected.first()->data(0, Qt::UserRole).value<ProcessBase *>() : nullptr;
}

void DlgFilterPanel::onSelectionChanged()
{
    if (const ProcessBase *action = selectedAction()) {
        if (actionOptions) {
            actionOptions->hide();
            actionOptions->deleteLater();
        }
        actionOptions = action->createWidget();
        action->setupWidget(actionOptions);
        showFirstValues(action, actionOptions, pictureSize);
        optionsLayout->insertWidget(0, actionOptions);
        scrollArea->setMinimumWidth(
            actionOptions->minimumSizeHint().width() + scrollArea->verticalScrollBar()->sizeHint().width());
        if (auto *panel = qobject_cast<DlgConvertPanel *>(actionOptions))
            connect(panel, &DlgConvertPanel::settingsChanged, this, &DlgProcessPanel::updateRequested);
    }
    emit updateRequested();
}

void DlgFilterPanel::setBitmap(const Bitmap &image)
{
    pictureSize = image.size();
}

std::unique_ptr<BitmapProcessBase> DlgFilterPanel::createProcess() const
{
    const ProcessBase *action = selectedAction();
    return std::make_unique<BitmapProcessFilter>(
        registry, action, action ? action->params(actionOptions) : ProcessParams());
}

QByteArray DlgFilterPanel::saveState() const
{
    QByteArray state;
    RecordStream stream(&state);
    stream << 1;
    if (const ProcessBase *action = selectedAction()) {
        const QList<ProcessParam> params = action->params(actionOptions).params;
        stream << QByteArray(action->name()) << qint32(params.size());
        for (const ProcessParam &param : params)
            stream << param.name.toUtf8() << param.value;
    }
    return state;
}

bool DlgFilterPanel::restoreState(const QByteArray &state)
{
    RecordStream stream(state);
    int version = 0, count = 0;
    stream >> version;
    if (stream.status() != QDataStream::Ok || version != 1)
        return false;
    QByteArray name;
    stream >> name >> count;
    ProcessParams params;
    while (count-- > 0 && stream.status() == QDataStream::Ok) {
        QByteArray key;
        QVariant value;
        stream >> key >> value;
        params.add(QString::fromUtf8(key), value);
    }
    for (QTreeWidgetItemIterator item(twList); *item; ++item) {
        const auto *action = (*item)->data(0, Qt::UserRole).value<ProcessBase *>();
        if (!action || name != action->name())
            continue;
        twList->setCurrentItem(*item);
        if (stream.status() == QDataStream::Ok)
            action->setParams(actionOptions, params);
    }
    return true;
}

DlgProcess *createFilterDialog(QWidget *parent)
{
    auto *dialog = new DlgProcess(
        parent, new DlgFilterPanel, QCoreApplication::translate("Convert", "Effect"), "FilterDlg", true);
    dialog->setPresetsVisible(true, false);
    dialog->setPanelFramed(false);
    dialog->setPanelExpanding();
    dialog->resize(640, 600);
    return dialog;
}

#include "moc_dlgfilterpanel.cpp"
