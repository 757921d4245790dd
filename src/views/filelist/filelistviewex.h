// The list of files that a tool works on, as thumbnails or as a table of details over one model and one
// selection. Owned by its FileListWidget; GUI thread.
#pragma once

#include <QStackedWidget>

class DetailFileList;
class ItemHeaders;
class ItemModel;
class ItemSelectionModel;
class ThumbFileList;

class FileListViewEx : public QStackedWidget {
    Q_OBJECT

public:
    // Stored by the hosts. Any other number is shown like Thumbnails.
    enum ViewMode { Thumbnails, Details, SmallThumbnails, LargeThumbnails, List };

    explicit FileListViewEx(QWidget *parent = nullptr);

    ItemModel *model() const;
    ItemSelectionModel *selectionModel() const;
    QStringList fileNames() const; // of the shown files, in their order

    int viewMode() const { return shownMode; }
    void setViewMode(int mode);
    QByteArray headerState() const;
    void restoreHeaderState(const QByteArray &state); // the files keep their order
    void setAcceptsOtherViews(bool accepts);

    void setFiles(const QStringList &files);
    void insertFiles(const QStringList &files); // behind the current one

public slots:
    void clear();
    void removeSelectedFiles(); // from the list, not from the disk
    void selectAll();

signals:
    void doubleClicked(const QString &filename);

private:
    void keepOrder();
    void sortBy(int column, Qt::SortOrder order);
    void onContextMenuRequested();
    void onDoubleClicked(const QModelIndex &index);

    ThumbFileList *thumbnails;
    DetailFileList *details;
    ItemHeaders *headers;
    int shownMode = Thumbnails;
};
