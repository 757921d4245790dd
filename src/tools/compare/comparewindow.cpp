#include "tools/compare/comparewindow.h"

#include "core/icons.h"
#include "core/settingshelper.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "items/operations/itemprocess.h"
#include "tools/compare/comparewidget.h"
#include "views/filelist/thumbstrip.h"

#include <QComboBox>
#include <QLabel>
#include <QScopedValueRollback>
#include <QShortcut>
#include <QSplitter>
#include <QToolBar>

enum StripPlace { NoStrip, StripBelow, StripRight }; // stored

static int nextNumber = 1;

CompareWindow::CompareWindow(QWidget *parent)
    : AbstractWindow(parent)
    , number(nextNumber++)
    , splitter(new QSplitter(Qt::Vertical, this))
    , comparison(new CompareWidget(splitter))
    , strip(new ThumbStrip(splitter))
{
    setCentralWidget(splitter);
    splitter->setStretchFactor(0, 1);
    createStripBox();
    connect(comparison, &CompareWidget::viewActivated, this, &CompareWindow::followActiveView);
    connect(comparison, &CompareWidget::closeRequested, this, &CompareWindow::closeView);
    connect(comparison, &CompareWidget::openRequested, this, &CompareWindow::openRequested);
    connect(new QShortcut(Qt::Key_Escape, this), &QShortcut::activated, this, &CompareWindow::closeView);

    const SettingsHelper helper("Compare");
    stripPlace->setCurrentIndex(helper.settings().value("thumb", StripBelow).toInt());
    placeStrip(stripPlace->currentIndex());
    connect(stripPlace, qOverload<int>(&QComboBox::currentIndexChanged), this, &CompareWindow::placeStrip);
    if (!splitter->restoreState(helper.settings().value("splitter").toByteArray()))
        splitter->setSizes({ 1200, 164 });
}

CompareWindow::~CompareWindow()
{
    // The strip and the views look at the list until they go, and the list at its settings.
    delete splitter;
    delete files;
}

void CompareWindow::createStripBox()
{
    QToolBar *bar = comparison->toolBar();
    QAction *before = comparison->firstOption();
    auto *browse = new QToolButton(bar);
    browse->setIcon(namedIcon("cmd_browse.png"));
    browse->setToolTip(tr("Browse"));
    connect(browse, &QToolButton::clicked, this, &CompareWindow::closeView);
    stripPlace = new QComboBox(bar);
    stripPlace->addItems({ tr("None"), tr("Bottom"), tr("Right") });

    bar->insertWidget(before, browse);
    bar->insertSeparator(before);
    bar->insertWidget(before, new QLabel(tr("Thumbnails"), bar));
    bar->insertWidget(before, stripPlace);
    bar->insertSeparator(before);
}

void CompareWindow::placeStrip(int place)
{
    strip->setVisible(place == StripBelow || place == StripRight);
    if (strip->isHidden())
        return;
    splitter->setOrientation(place == StripBelow ? Qt::Vertical : Qt::Horizontal);
    strip->setPosition(place == StripBelow ? ThumbStrip::Horizontal : ThumbStrip::Vertical);
}

void CompareWindow::setModel(const ItemModel *source, const QItemSelectionModel *selection)
{
    listSettings = *source->viewSettings();
    files = new ItemModel(this, &listSettings);
    files->setThumbnailsEnabled(false);
    const QString folder = source->pathname();
    if (source->mode() != ItemModel::FolderMode || folder.isEmpty() || folder.startsWith(':'))
        files->copyFrom(*source);
    else
        files->setPathname(folder);
    files->setFilterType(0); // images

    // A list that loses its selected row selects the next one, which nobody has picked. Connected before
    // the strip's own answer to it.
    connect(files, &ItemModel::rowsAboutToBeRemoved, this, [this] { losesRows = true; });
    picked = new ItemSelectionModel(files, files);
    strip->setModel(files, picked);
    connect(files, &ItemModel::rowsRemoved, this, [this] { losesRows = false; });
    connect(picked, &QItemSelectionModel::selectionChanged, this, &CompareWindow::onSelectionChanged);
    for (const auto change : { &ItemModel::rowsRemoved, &ItemModel::rowsInserted })
        connect(files, change, this, [this] { emit titleChanged(title()); });
    connect(
        files, &ItemModel::writeFailed, this,
        [this](const QStringList &names) { ItemProcess::reportFailures(this, names); }, Qt::QueuedConnection);

    comparison->setModel(files, selection);
    followActiveView();
    emit titleChanged(title());
}

void CompareWindow::followActiveView()
{
    const QScopedValueRollback<bool> guard(follows, true);
    if (picked)
        picked->setCurrentFilename(comparison->activeFile());
}

void CompareWindow::onSelectionChanged(const QItemSelection &selected)
{
    if (!losesRows && !follows && !selected.isEmpty())
        comparison->showInActiveView(selected.indexes().first());
}

QIcon CompareWindow::icon() const
{
    return namedIcon("cmd_Compare.png");
}

QString CompareWindow::title() const
{
    return tr("Compare") + QString(" %1-%2").arg(number).arg(files ? files->rowCount() : 0);
}

void CompareWindow::closeEvent(QCloseEvent *event)
{
    const SettingsHelper helper("Compare");
    helper.settings().setValue("thumb", stripPlace->currentIndex());
    helper.settings().setValue("splitter", splitter->saveState());
    comparison->saveSettings();
    AbstractWindow::closeEvent(event);
}

#include "moc_comparewindow.cpp"
