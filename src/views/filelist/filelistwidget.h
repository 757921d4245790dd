// The input list of the tools: files are added, filtered, removed and shown in several ways. The host
// places it in its form, restores it from its own settings group, and reads the paths when its work starts.
#pragma once

#include "image/picturesource.h"

#include <QHash>
#include <QWidget>

#include <memory>

class ItemModel;
class QActionGroup;
class QSettings;

namespace Ui {
class FileListWidget;
}

class FileListWidget : public QWidget {
    Q_OBJECT

public:
    explicit FileListWidget(QWidget *parent = nullptr);
    ~FileListWidget() override;

    ItemModel *model() const;
    QStringList fileNames() const;           // what the quick filter hides isn't among them
    void addFiles(const QStringList &files); // in place of those that the list holds
    // The same for tools that make something new of the pictures.
    PictureSources pictures() const;
    void addPictures(const PictureSources &pictures);

    // In the group that the caller has opened.
    void restoreSettings(QSettings *settings);
    void saveSettings(QSettings *settings) const;

    void setFilterVisible(bool visible);
    void setViewFlag(bool acceptsOtherViews); // whether other views' files may be dropped on it

public slots:
    void onRemove();
    void onRemoveAll();

signals:
    void doubleClicked(const QString &filename);

private:
    void addMenus();
    void addViewMode(const QString &text, int mode);
    void onAddFiles();
    void onAddFolder();
    void onFilter(const QString &text);
    void removeByFilter(bool shown);

    std::unique_ptr<Ui::FileListWidget> ui;
    QActionGroup *viewModes;
    QString lastFolder;
    QHash<QString, PictureSource> given;
};
