// A list of effects, each shown by what it makes of a sample picture. The thumbnails are made by a thread and
// appear one by one. GUI thread; owned by the panel around it.
#pragma once

#include <QAbstractListModel>
#include <QImage>
#include <QListView>
#include <QThread>

#include <atomic>

struct ZOV_BITMAP;

// Makes an effect of the source and answers the library's status.
using EffectFunction = int (*)(ZOV_BITMAP *source, ZOV_BITMAP *target, int effect);

class ConvertActionThread : public QThread {
    Q_OBJECT

public:
    ConvertActionThread(EffectFunction applyVariant, int variantCount);
    // Waits for the thumbnail that is being made.
    ~ConvertActionThread() override;

signals:
    void processed(int index, const QImage &image);

protected:
    void run() override;

private:
    EffectFunction applyVariant;
    int variantCount;
    std::atomic<bool> stopped{ false };
};

class ConvertActionModel : public QAbstractListModel {
    Q_OBJECT

public:
    ConvertActionModel(const QStringList &names, EffectFunction applyVariant, QObject *parent);

    int rowCount(const QModelIndex &parent = QModelIndex()) const override;
    QVariant data(const QModelIndex &index, int role) const override;

private:
    void onProcessed(int index, const QImage &image);

    QStringList names;
    QVector<QImage> images; // null until they arrive
    QIcon sample;
    ConvertActionThread thread;
};

class EffectGallery : public QListView {
    Q_OBJECT

public:
    EffectGallery(const QStringList &names, EffectFunction applyVariant, QWidget *parent);

    // The first one when none is chosen.
    int effect() const { return std::max(0, currentIndex().row()); }
    void setEffect(int effect);

signals:
    void effectChanged();

protected:
    void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;
};
