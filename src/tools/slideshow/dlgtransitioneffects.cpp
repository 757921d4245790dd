/*
 * Offers the transitions as a list with check marks, beside a preview that keeps playing. Timer
 * and preview item drive each other: onTimeout() starts the change to the other sample, and the
 * item's finished() leads to onAnimationFinished(), which starts the timer again after a pause.
 * The marked row decides what the preview plays; the check marks are a separate matter and are
 * read only when the dialog is accepted. execForEffects() appends to the list without clearing it,
 * so it may run once per dialog.
 */
#include "tools/slideshow/dlgtransitioneffects.h"
#include "ui_dlgtransitioneffects.h"

#include "core/settingshelper.h"
#include "tools/slideshow/pixmapitem.h"
#include "tools/slideshow/transitions.h"

#include <QPointer>

static const int durations[] = { 250, 500, 1000, 1500, 2000 }; // in the order of the list
// An index into durations, thus 1000 ms. Taken when the given duration isn't in the table.
static const int normalSpeed = 2;
static const int previewPause = 500;

static QPixmap sample(const char *name)
{
    QPixmap picture(QString(":/lumora/Resources/%1.png").arg(name));
    picture.setDevicePixelRatio(1); // a sharp screen gets it twice as large, and the preview fits it in
    return picture;
}

DlgTransitionEffects::DlgTransitionEffects(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgTransitionEffects>())
    , preview(new PixmapItem)
    , samples{ sample("sample1"), sample("sample2") }
    , previewEffect(FadingTransition)
{
    ui->setupUi(this);
    // The scene owns the item from here on, so nothing else may delete it.
    scene.addItem(preview);
    ui->gvPreview->setScene(&scene);
    // The next round may begin only when the item has finished the last one, so the timer must not
    // repeat by itself.
    timer.setSingleShot(true);
    connect(&timer, &QTimer::timeout, this, &DlgTransitionEffects::onTimeout);
    connect(preview, &PixmapItem::finished, this, &DlgTransitionEffects::onAnimationFinished);
    connect(ui->buttonBox, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(ui->buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(ui->lwList, &QListWidget::currentItemChanged, this, &DlgTransitionEffects::onItemChanged);
    connect(ui->tbAll, &QToolButton::clicked, this, &DlgTransitionEffects::onAll);
    connect(ui->tbNone, &QToolButton::clicked, this, &DlgTransitionEffects::onNone);
}

DlgTransitionEffects::~DlgTransitionEffects() = default;

void DlgTransitionEffects::execForEffects(QList<int> &effects, int &durationMs)
{
    SettingsHelper helper("TransitionEffects");
    restoreDialogState(helper, this);
    // Only an exact match counts: 1000 gives index 2, while 1200 isn't found and becomes 1000 if
    // the user agrees.
    const int *speed = std::find(std::begin(durations), std::end(durations), durationMs);
    ui->cbDuration->setCurrentIndex(speed == std::end(durations) ? normalSpeed : int(speed - durations));
    fillList(effects);
    // Runs as soon as exec() handles events. The item is still empty then, so the first sample
    // appears at once, and the first transition follows after previewPause.
    timer.start(0);

    // If the parent dies during exec(), this dialog goes with it. The references may then be dead
    // too, since they can be members of that parent.
    const QPointer<DlgTransitionEffects> alive = this;
    const bool accepted = exec() == Accepted;
    if (!alive)
        return;
    saveDialogState(helper);
    if (!accepted)
        return;
    durationMs = duration();
    effects.clear();
    // fillList() puts effect 1 into row 0, effect 2 into row 1 and so on. The sum holds only while
    // the list stays unsorted.
    for (int row = 0; row < ui->lwList->count(); ++row) {
        if (ui->lwList->item(row)->checkState() == Qt::Checked)
            effects += row + 1;
    }
}

int DlgTransitionEffects::duration() const
{
    // With nothing selected the index is -1, which becomes 0 and so 250 ms.
    return durations[qMax(0, ui->cbDuration->currentIndex())];
}

void DlgTransitionEffects::fillList(const QList<int> &effects)
{
    for (int effect = 1; effect <= transitionCount(); ++effect) {
        auto *item = new QListWidgetItem(transitionName(effect), ui->lwList);
        item->setData(Qt::UserRole, effect);
        item->setCheckState(effects.contains(effect) ? Qt::Checked : Qt::Unchecked);
    }
}

void DlgTransitionEffects::onTimeout()
{
    // The counter makes the two samples take turns. Effect and duration are read anew in each
    // round, so a change in the form shows in the next one.
    preview->setNextPixmap(samples[previewCounter++ % 2], previewEffect, duration());
    ui->gvPreview->fitInView(preview, Qt::KeepAspectRatio);
}

void DlgTransitionEffects::onAnimationFinished()
{
    timer.start(previewPause);
}

void DlgTransitionEffects::onItemChanged(QListWidgetItem *current, QListWidgetItem *)
{
    // Qt passes null when no row is current any more; the preview then keeps its last effect.
    if (current)
        previewEffect = current->data(Qt::UserRole).toInt();
}

void DlgTransitionEffects::checkAll(Qt::CheckState state)
{
    for (int row = 0; row < ui->lwList->count(); ++row)
        ui->lwList->item(row)->setCheckState(state);
}

void DlgTransitionEffects::onAll()
{
    checkAll(Qt::Checked);
}

void DlgTransitionEffects::onNone()
{
    checkAll(Qt::Unchecked);
}

void DlgTransitionEffects::resizeEvent(QResizeEvent *event)
{
    QDialog::resizeEvent(event);
    ui->gvPreview->fitInView(preview, Qt::KeepAspectRatio);
}

#include "moc_dlgtransitioneffects.cpp"
