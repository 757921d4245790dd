// Names the faces of the selected pictures and writes them into the files. GUI thread.
#pragma once

#include "core/unsavedwork.h"
#include "items/model/itemselection.h"
#include "tools/search/faces/facedetection.h"

#include <QDialog>
#include <QPointer>

namespace Ui {
class DlgTagPhoto;
}
class CursorScope;
class ItemModel;
class SelectionSource;
class TagEntryDelegate;
class TagEntryModel;

class DlgTagPhoto : public QDialog {
    Q_OBJECT

public:
    explicit DlgTagPhoto(QWidget *parent = nullptr);
    ~DlgTagPhoto() override;

    void execFor(const SelectionSource &source);
    void reject() override;

private slots:
    void onDataChanged();
    void onContextMenuRequested(const QPoint &point);
    void onWrite();
    void onPrevious() { stepTo(current - 1); }
    void onNext() { stepTo(current + 1); }

private:
    using Job = std::function<TagFutureResult()>;

    void connectControls();
    void stepTo(int position);
    void showFile();
    void start(const Job &job);
    void onFacesReady(const TagFutureResult &result);
    void showPicture(const TagFutureResult &result);
    void searchFaces();
    void addRegion();
    void removeSelectedFaces();
    void changeEntries(const QVector<TagEntry> &entries);
    void updateControls();
    bool mayLeave();
    QList<FaceChange> changes() const;
    bool write();

    const std::unique_ptr<Ui::DlgTagPhoto> ui;
    TagEntryModel *const faces;
    TagEntryDelegate *const names;
    std::unique_ptr<CursorScope> waiting;
    ItemSelection files;
    QPointer<ItemModel> list;
    int current = 0;
    QList<FaceRegion> stored; // in the file, as the shown picture lies
    bool changed = false;     // by the user, since the file was shown or written
    const UnsavedWork unsavedWork{ [this] { return changed && !waiting; } };
};
