/*
 * Shows a list of effects whose thumbnails are computed in the background. The model starts one
 * thread, which applies the variants in turn to the sample picture and sends each successful
 * result as a signal. The signal is queued to the GUI thread, so the images of the model need no
 * lock. Until a thumbnail arrives, or if its effect fails, the item shows the plain sample.
 */
#include "tools/actions/effectgallery.h"

#include "core/jobsettings.h"
#include "image/zovfrontend.h"
#include "libzov/core/zov.h"

constexpr char samplePicture[] = "THUMB:org.png";

ConvertActionThread::ConvertActionThread(EffectFunction applyVariant, int variantCount)
    : applyVariant(applyVariant)
    , variantCount(variantCount)
{
}

ConvertActionThread::~ConvertActionThread()
{
    // The flag is read between two variants, so the wait lasts for one at most. Without the wait
    // the thread would go on using members that are being destroyed.
    stopped = true;
    wait();
}

void ConvertActionThread::run()
{
    ZovScopedBitmap source;
    if (!ZOV::fromImage(QImage(samplePicture), &source))
        return;
    for (int i = 0; i < variantCount && !stopped; ++i) {
        ZovScopedBitmap result;
        // The bitmap ends with this round of the loop while the signal may still be queued, so the
        // image needs pixels of its own.
        if (applyVariant(&source, &result, i) == 0)
            emit processed(i, ZOV::toImage(&result).copy());
    }
}

ConvertActionModel::ConvertActionModel(const QStringList &names, EffectFunction applyVariant, QObject *parent)
    : QAbstractListModel(parent)
    , names(names)
    , images(names.size())
    , sample(samplePicture)
    , thread(applyVariant, names.size())
{
    // Connected before the start, so that no thumbnail is missed. The thread counts as many
    // variants as there are names, which keeps its indexes within images.
    connect(&thread, &ConvertActionThread::processed, this, &ConvertActionModel::onProcessed);
    giveSettings(&thread);
    thread.start();
}

int ConvertActionModel::rowCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : names.size();
}

QVariant ConvertActionModel::data(const QModelIndex &index, int role) const
{
    if (!index.isValid())
        return QVariant();
    if (role == Qt::DisplayRole)
        return names[index.row()];
    if (role != Qt::DecorationRole)
        return QVariant();
    const QImage &image = images[index.row()];
    // The pixmap is made here because pixmaps belong to the GUI thread; the worker hands over a
    // QImage.
    return image.isNull() ? sample : QIcon(QPixmap::fromImage(image));
}

void ConvertActionModel::onProcessed(int index, const QImage &image)
{
    images[index] = image;
    emit dataChanged(this->index(index), this->index(index));
}

EffectGallery::EffectGallery(const QStringList &names, EffectFunction applyVariant, QWidget *parent)
    : QListView(parent)
{
    setViewMode(QListView::IconMode);
    setResizeMode(QListView::Adjust);
    setMovement(QListView::Static);
    setUniformItemSizes(true);
    setIconSize(QSize(84, 64));
    setGridSize(QSize(94, 90));
    setMinimumHeight(190);
    setModel(new ConvertActionModel(names, applyVariant, this));
}

void EffectGallery::setEffect(int effect)
{
    // This also emits effectChanged() when the current item changes. A number outside the list
    // leaves no current item, and effect() then answers 0.
    setCurrentIndex(model()->index(effect, 0));
    // A list that is about to be shown has no size yet.
    QTimer::singleShot(0, this, [this] { scrollTo(currentIndex()); });
}

void EffectGallery::currentChanged(const QModelIndex &current, const QModelIndex &previous)
{
    QListView::currentChanged(current, previous);
    emit effectChanged();
}

#include "moc_effectgallery.cpp"
