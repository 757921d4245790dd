// Shows what the steps of a batch make of one picture: of a file of the input list, or of another one that
// the user picks. It works only while it can be seen. GUI thread; the list and the actions belong to the window.
#pragma once

#include "image/zovfileinfo.h"
#include "tools/actions/processbase.h"

#include <QGroupBox>
#include <QTimer>

#include <functional>
#include <memory>

class ActionRegistry;
class Bitmap;
class DlgConvertThread;
class ItemModel;
class MyBitmapView;
class QProgressBar;

namespace Ui {
class ConvertPreview;
}

class ConvertPreview : public QGroupBox {
    Q_OBJECT

public:
    explicit ConvertPreview(QWidget *parent = nullptr);
    ~ConvertPreview() override;

    void setFiles(ItemModel *files);
    std::function<QList<ProcessEntry>()> listActions; // the actions that are switched on
    std::shared_ptr<const ActionRegistry> registry;   // theirs

    // Off: only the picture itself is shown, and "Apply actions" works once.
    bool isOn() const;
    void setOn(bool on);
    // Shown in place of the input files; empty for none.
    QString picture() const { return previewPicture; }
    void setPicture(const QString &path);
    // The size of what is shown; empty while it loads.
    QSize pictureSize() const { return { sourceInfo.info.width, sourceInfo.info.height }; }
    void setBackgroundColor(const QColor &color);

public slots:
    // The steps have changed.
    void onSettingsChanged();
    void onSwitchTab(); // between the picture and the result

protected:
    void showEvent(QShowEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    MyBitmapView *sourceView() const;
    MyBitmapView *resultView() const;
    int fileCount() const;
    void linkViews();
    void onFilesChanged();
    void goTo(int index);
    void loadPreviewSource();
    void startPreview(bool withSteps);
    void onSourceLoaded(const QString &path, const Bitmap &bitmap, const ZovFileInfo &info);
    void onPreviewFinished(int request, const Bitmap &bitmap);
    void onUsePreview(bool on);
    void onLoad();
    void onRemoveFile();
    void onContextMenuRequested(const QPoint &position);
    void showBusy(bool busy);
    void updateInfo();
    void updateNavigation();

    std::unique_ptr<Ui::ConvertPreview> ui;
    std::unique_ptr<DlgConvertThread> thread;
    ItemModel *files = nullptr;
    QString previewPicture;
    QString previewSource;
    int previewIndex = 0; // in the list; -1 for another picture
    ZovFileInfo sourceInfo;
    QTimer previewTimer;
    QProgressBar *previewProgress;
};
