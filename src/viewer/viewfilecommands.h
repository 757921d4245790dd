// A viewer's commands that act on the shown file rather than on its pixels. They do nothing while
// the image is no file of the list. A part of the window.
#pragma once

#include "image/picturesource.h"

#include <QObject>

#include <functional>

class AbstractViewWindow;
class ItemData;
class ItemModel;
class ItemSelection;

class ViewFileCommands : public QObject {
    Q_OBJECT

public:
    explicit ViewFileCommands(AbstractViewWindow *window);

    // Before a command that takes the file itself, though it doesn't hold what is shown. False: the user wants neither.
    bool settleEdits();
    // For mail and uploads. Empty also when the user doesn't want to send one page of several.
    PictureSources picturesToSend() const;

    void deleteFile(bool toRecycleBin);
    void rename();
    void copyTo();
    void moveTo();
    void showProperties();

    // Rating, label or tag, through the list.
    void mark(const std::function<void(ItemModel *model, int row)> &change);

    void transformLosslessly(int transformation); // an ItemProcess::Transformation
    void cropLosslessly();

    void openMap(const QString &service);
    void openGlobe();
    void openWith(const QStringList &entry);
    void runUserAction(const QStringList &programAndArguments);
    void convertInBatch(const QString &scriptPath = QString());
    static bool hasOptimiser();
    void runOptimiser();

private:
    ItemData *fileItem() const;
    ItemData *itemWithPosition() const;
    ItemSelection selectFile(bool withCompanions) const;
    QStringList filesToHandOver();

    AbstractViewWindow *const window;
};
