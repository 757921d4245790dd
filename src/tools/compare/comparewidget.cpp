#include "tools/compare/comparewidget.h"

#include "core/settingshelper.h"
#include "core/viewsettings.h"
#include "image/shareddecode.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "items/templates/templatedata.h"
#include "tools/compare/compareframe.h"
#include "tools/compare/compareviewab.h"
#include "views/filelist/myhistogram.h"
#include "widgets/diskanswer.h"

#include <QActionGroup>
#include <QCheckBox>
#include <QRadioButton>
#include <QShortcut>
#include <QStackedLayout>
#include <QStackedWidget>
#include <QTabWidget>
#include <QToolBar>

static const int viewLimit = 4;

CompareWidget::CompareWidget(QWidget *parent)
    : QWidget(parent)
    , bar(new QToolBar(this))
    , pages(new QStackedWidget(this))
{
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->addWidget(pages, 1);
    layout->addWidget(bar);
    createToolBar();
    createPages();
    for (int i = 0; i < viewLimit; ++i)
        entries.append({ createFrame(), {}, {} });
    entries.first().frame->setMarked(true);
    restoreSettings();
    createShortcuts();
}

void CompareWidget::createToolBar()
{
    const auto addBox = [this](const QString &text) {
        auto *box = new QCheckBox(text, bar);
        QAction *action = bar->addWidget(box);
        if (!autoFitAction)
            autoFitAction = action;
        return box;
    };
    bar->setStyleSheet("QToolBar { spacing: 7px }"); // the style's own spacing is for icons
    autoFit = addBox(tr("Auto fit"));
    grid = addBox(tr("Grid"));
    info = addBox(tr("Info"));
    crc = addBox(tr("CRC"));
    histogram = addBox(tr("Histogram"));
    connect(autoFit, &QCheckBox::toggled, this, &CompareWidget::onAutoFit);
    connect(info, &QCheckBox::toggled, this, &CompareWidget::onInfo);
    connect(crc, &QCheckBox::toggled, this, &CompareWidget::onInfo);
    connect(grid, &QCheckBox::toggled, this, [this](bool on) {
        for (const Entry &entry : qAsConst(entries))
            entry.frame->view()->setShowGrid(on);
    });
    connect(histogram, &QCheckBox::toggled, this, [this](bool on) {
        for (const Entry &entry : qAsConst(entries))
            entry.frame->view()->setHistogramVisible(on);
    });

    bar->addSeparator();
    countActions = new QActionGroup(this);
    for (int count = 1; count <= viewLimit; ++count) {
        QAction *action = bar->addAction(QString::number(count));
        action->setCheckable(true);
        action->setData(count);
        countActions->addAction(action);
    }
    connect(countActions, &QActionGroup::triggered, this,
        [this](const QAction *action) { setViewCount(action->data().toInt()); });

    bar->addSeparator();
    const QString modeNames[] = { tr("Normal"), tr("Tabs"), "A/B" };
    for (int i = Normal; i <= SplitAB; ++i) {
        modeButtons[i] = new QRadioButton(modeNames[i], bar);
        bar->addWidget(modeButtons[i]);
        connect(modeButtons[i], &QRadioButton::clicked, this, [this, i] { setMode(i); });
    }
    modeButtons[SplitAB]->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
}

void CompareWidget::createPages()
{
    gridPage = new QWidget(pages);
    gridLayout = new QGridLayout(gridPage);
    gridLayout->setContentsMargins(0, 0, 0, 0);
    gridLayout->setSpacing(2);
    tabs = new QTabWidget(pages);
    tabs->setTabPosition(QTabWidget::West);
    tabs->setElideMode(Qt::ElideMiddle);
    // Covered views keep their size and their place, so that the next tab shows the same spot at once.
    static_cast<QStackedLayout *>(tabs->findChild<QStackedWidget *>()->layout())
        ->setStackingMode(QStackedLayout::StackAll);
    splitPage = new CompareWidgetAB(pages);
    for (QWidget *page : { gridPage, static_cast<QWidget *>(tabs), static_cast<QWidget *>(splitPage) })
        pages->addWidget(page);

    connect(tabs, &QTabWidget::currentChanged, this, &CompareWidget::selectView);
    connect(splitPage->viewAB(), &CompareViewAB::sidePressed, this, &CompareWidget::activate);
    connect(splitPage->viewAB(), &MyBitmapView::contextMenuRequested, this, [this](const QPoint &position) {
        onMenu(splitPage->viewAB()->sideAt(splitPage->viewAB()->mapFromGlobal(position)), position);
    });
}

CompareFrame *CompareWidget::createFrame()
{
    auto *frame = new CompareFrame(gridPage);
    frame->hide();
    addFrameCommands(frame);
    linkFrame(frame);
    return frame;
}

void CompareWidget::createShortcuts()
{
    // Shortcuts of the whole page: they also mean the marked picture while the thumbnails have the focus.
    const auto add = [this](const QKeySequence &keys, const std::function<void()> &command) {
        connect(new QShortcut(keys, this), &QShortcut::activated, this, command);
    };
    for (int value = 0; value <= 9; ++value) {
        if (value <= 5)
            add(Qt::CTRL | Qt::Key(Qt::Key_0 + value), [=] { onRating(value); });
        add(Qt::CTRL | Qt::SHIFT | Qt::Key(Qt::Key_0 + value), [=] { onColourLabel(value); });
    }
    for (int i = 0; i < viewLimit; ++i)
        add(Qt::ALT | Qt::Key(Qt::Key_1 + i), [=] { selectView(i); });
    add(Qt::CTRL | Qt::Key_T, [this] { onTag(); });
    add(Qt::Key_Delete, [this] { deleteViewFile(); });
    add(Qt::Key_Space, [this] { selectNextView(); });
    add(Qt::Key_Plus, [this] { keyView()->zoomIn(); });
    add(Qt::Key_Minus, [this] { keyView()->zoomOut(); });
    add(Qt::Key_Asterisk, [this] { keyView()->zoom100(); });
    add(Qt::Key_Slash, [this] { keyView()->bestFit(); });
}

static QString histogramKey(int i)
{
    return QString("histo_%1").arg(i + 1);
}

QVector<SettingsPair> CompareWidget::options() const
{
    return { { autoFit, "autoFit" }, { grid, "grid" }, { info, "info" }, { histogram, "histo" }, { crc, "crc", true } };
}

void CompareWidget::restoreSettings()
{
    SettingsHelper helper("Compare");
    for (int i = 0; i < entries.size(); ++i) {
        MyBitmapView *view = entries[i].frame->view();
        view->createHistogram(helper.settings().value(histogramKey(i)).toByteArray());
        view->histogram()->setOpacity(170);
    }
    helper.pairs = options();
    restoreDialogState(helper, nullptr);
}

void CompareWidget::saveSettings() const
{
    SettingsHelper helper("Compare");
    helper.pairs = options();
    saveDialogState(helper);
    helper.settings().setValue("mode", mode);
    for (int i = 0; i < entries.size(); ++i)
        helper.settings().setValue(histogramKey(i), entries[i].frame->view()->histogramState());
}

void CompareWidget::setModel(ItemModel *list, const QItemSelectionModel *selection)
{
    model = list;
    // Later: the file may only be about to take its new name.
    connect(model, &ItemModel::rowsRemoved, this, &CompareWidget::removeLostFiles, Qt::QueuedConnection);
    const auto refreshInfo = [this] {
        for (const Entry &entry : qAsConst(entries))
            entry.frame->view()->refreshInfo();
    };
    connect(model, &ItemModel::dataChanged, this, refreshInfo);
    connect(model, &ItemModel::rowsRemoved, this, refreshInfo);
    connect(model, &ItemModel::rowsInserted, this, refreshInfo);

    QStringList files;
    for (int row : selectedRowNumbers(selection)) {
        const ItemData *item = ItemModel::itemOf(selection->model()->index(row, 0));
        if (item && files.size() < viewLimit && item->ensureInfo(true))
            files.append(item->filePath());
    }
    // The views wait for their pictures one after the other; the decoders work side by side.
    const auto decodes = askDiskBriefly([files] {
        QVector<SharedDecode> begun;
        for (const QString &file : files)
            begun.append(SharedDecode::of(file));
        return begun;
    });
    for (int i = 0; i < files.size(); ++i) {
        entries[i].index = model->indexOfFilePath(files[i]);
        loadIntoView(i, files[i]);
    }
    setViewCount(files.size());
    setMode(files.size() == 2 ? SettingsHelper("Compare").settings().value("mode").toInt() : Normal);
    if (files.isEmpty())
        emit closeRequested();
}

MyBitmapView *CompareWidget::activeView() const
{
    return entries[active].frame->view();
}

MyBitmapView *CompareWidget::keyView() const
{
    return mode == SplitAB ? splitPage->view() : activeView();
}

QString CompareWidget::activeFile() const
{
    return filePath(active);
}

int CompareWidget::indexOfFrame(const QWidget *frame) const
{
    const auto found
        = std::find_if(entries.begin(), entries.end(), [=](const Entry &entry) { return entry.frame == frame; });
    return found == entries.end() ? -1 : int(found - entries.begin());
}

int CompareWidget::indexOfView(const QObject *view) const
{
    const auto found
        = std::find_if(entries.begin(), entries.end(), [=](const Entry &entry) { return entry.frame->view() == view; });
    return found == entries.end() ? -1 : int(found - entries.begin());
}

// There is no use for a single tab.
int CompareWidget::shownCount() const
{
    return mode == Tabs ? qMax(viewCount, 2) : viewCount;
}

void CompareWidget::setViewCount(int count)
{
    viewCount = count;
    if (count > 0)
        countActions->actions().at(count - 1)->setChecked(true);
    updateSplitAvailability();
    arrangeFrames();
    if (active >= shownCount())
        activate(0);
}

void CompareWidget::setMode(int newMode)
{
    const bool entersTabs = newMode == Tabs && mode != Tabs;
    mode = newMode == Tabs || (newMode == SplitAB && modeButtons[SplitAB]->isEnabled()) ? newMode : Normal;
    modeButtons[mode]->setChecked(true);
    arrangeFrames();
    if (active >= shownCount())
        activate(0);
    for (const Entry &entry : qAsConst(entries)) {
        const QSignalBlocker blocker(entry.frame->view());
        if (entersTabs)
            entry.frame->view()->bestFit();
    }
}

void CompareWidget::arrangeFrames()
{
    const QSignalBlocker blocker(tabs);
    const bool split = mode == SplitAB;
    splitPage->viewAB()->setImages(
        split ? entries[0].frame->viewHost() : nullptr, split ? entries[1].frame->viewHost() : nullptr);
    splitPage->viewAB()->setMarkedSide(active);

    tabs->clear();
    const int columns = viewCount == viewLimit ? 2 : viewLimit;
    for (int i = 0; i < entries.size(); ++i) {
        CompareFrame *frame = entries[i].frame;
        gridLayout->removeWidget(frame);
        if (mode == Tabs && i < shownCount())
            tabs->addTab(frame, QString());
        else
            gridLayout->addWidget(frame, i / columns, i % columns);
        gridLayout->setColumnStretch(i, i < qMin(columns, viewCount));
        frame->setVisible(i < shownCount());
        updateTabText(i);
    }
    tabs->setCurrentIndex(active);
    pages->setCurrentIndex(mode);
}

void CompareWidget::updateTabText(int i)
{
    const QString name = QFileInfo(filePath(i)).fileName();
    tabs->setTabText(i, name.isEmpty() ? "..." : QString(name).replace('&', "&&"));
}

void CompareWidget::updateSplitAvailability()
{
    const QSize size = entries[0].frame->view()->bitmap().size();
    const bool available = viewCount == 2 && !size.isEmpty() && size == entries[1].frame->view()->bitmap().size();
    modeButtons[SplitAB]->setEnabled(available);
    modeButtons[SplitAB]->setToolTip(available ? tr("Both pictures in one view, with a divider to drag")
                                               : tr("This needs two pictures of the same size."));
    if (mode == SplitAB && !available) {
        mode = Normal;
        modeButtons[Normal]->setChecked(true);
    }
}

void CompareWidget::activate(int i)
{
    if (i < 0 || i == active)
        return;
    entries[active].frame->setMarked(false);
    active = i;
    entries[active].frame->setMarked(true);
    splitPage->viewAB()->setMarkedSide(active);
    const QSignalBlocker blocker(tabs);
    tabs->setCurrentIndex(active);
    emit viewActivated();
}

void CompareWidget::selectView(int i)
{
    if (i >= 0 && i < shownCount())
        onMousePressed(entries[i].frame, Qt::LeftButton);
}

void CompareWidget::selectNextView()
{
    selectView(active + 1 < shownCount() ? active + 1 : 0);
}

void CompareWidget::showInActiveView(const QModelIndex &index)
{
    const ItemData *item = ItemModel::itemOf(index);
    if (!item)
        return;
    entries[active].index = index;
    loadIntoView(active, item->filePath());
    if (mode == SplitAB)
        setViewCount(viewCount);
    else
        updateSplitAvailability();
}

void CompareWidget::loadIntoView(int i, const QString &path)
{
    MyBitmapView *view = entries[i].frame->view();
    const QSignalBlocker blocker(view);
    view->loadPage(path, 0);
    // Also when it can't be read: the commands must not mean the file before it.
    view->setFileName(path);
    if (autoFit->isChecked())
        joinZoom(view);
    enableCommands(entries[i].frame, true);
    updateInfo(i);
    updateTabText(i);
}

void CompareWidget::onInfo()
{
    for (int i = 0; i < entries.size(); ++i) {
        updateInfo(i);
        entries[i].frame->view()->setInfoVisible(info->isChecked());
    }
}

// The checksum takes a while, so it is only worked out when it is shown.
void CompareWidget::updateInfo(int i)
{
    if (!info->isChecked())
        return;
    MyBitmapView *view = entries[i].frame->view();
    const auto fill = [this, view](TemplateData &data) {
        const QModelIndex index = fileIndex(indexOfView(view));
        data.flags |= TemplateData::HasRatingAndLabel;
        if (const ItemData *item = ItemModel::itemOf(index)) {
            data.ratingAndLabel = item->ratingAndLabel();
            data.listIndex = index.row();
            data.listCount = model->rowCount();
            if (item->isTagged())
                data.flags |= TemplateData::IsTagged;
        }
    };
    const ViewSettings *settings = ViewSettings::instance();
    const QString checksum = crc->isChecked() ? QString("CRC: %1\n").arg(view->bitmap().crc()) : QString();
    view->setInfoOverlay(checksum + settings->infoTemplate, settings->infoColor, settings->infoBackColor,
        settings->infoOpacity, settings->infoFont, settings->infoPosition, true, false, fill);
}

#include "moc_comparewidget.cpp"
