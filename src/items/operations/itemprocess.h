// Commands that rewrite every selected file of a view. They return when the work is done or the
// user has stopped it, and show their own progress, questions and warnings. GUI thread.
#pragma once

#include "items/model/selectionsource.h"

#include <QRect>

#include <functional>

class QWidget;
struct ZOV_FILEINFO;

namespace ItemProcess {

enum TargetKind { ToJpeg, ToPng, ToTiff, ToBmp, ToWebp, ToHeic, ToAvif, ToJpegXl };

enum Transformation {
    Rotate90,
    Rotate270,
    Rotate180,
    RotateByExif,
    ResetExifOrientation,
    FlipHorizontally,
    FlipVertically,
};

// Jobs on a worker, with progress when they last. They work on copies of the records, from which the list's own
// records then take over what was changed.
using FileWork = std::function<bool(ItemData &copy)>;
// Answers the files that failed. With `severalAtOnce` the work is called from several threads, in no order.
QStringList rewriteFiles(ItemModel *list, const QVector<int> &rows, const FileWork &work, bool severalAtOnce = false);
// One message with their names, if there are any.
void reportFailures(QWidget *parent, const QStringList &files);

// Answers how many photos keep their colour profile against the flags, since their colours would change without it.
int cleanMetadata(const SelectionSource &source, int cleanFlags);
void convertInto(QWidget *parent, const SelectionSource &source, int targetKind);
void rebuildExifThumbnail(const SelectionSource &source);
void rotateExifThumbnail(const SelectionSource &source, int angle);
// A null text is left as it is.
void setDescriptionAll(
    ItemModel *model, const QVector<int> &rows, const QString &description, const QString &comment, bool alsoXmp);

// Loops that may ask about each file
void losslessCrop(QWidget *parent, const SelectionSource &source, const QRect &rect, bool backup);
void losslessTransformation(QWidget *parent, const SelectionSource &source, int type, bool backup);
// The browser's rotate commands: by the EXIF orientation, losslessly or by saving again.
void losslessOnThumbView(QWidget *parent, const SelectionSource &source, int angle, bool backup);

// Asks about those of the losses (a Loss::Flag each) that concern what travels with a picture.
bool confirmMetadataLoss(QWidget *parent, uint losses);

// One file. True when it was changed.
bool losslessCropFile(
    QWidget *parent, const QString &path, const ZOV_FILEINFO &info, const QRect &rect, bool keepDates, bool backup);
bool losslessTransformFile(
    QWidget *parent, const QString &path, const ZOV_FILEINFO &info, int code, bool keepDates, bool backup);
bool rotateBySaving(QWidget *parent, const QString &path, int angle, bool keepDates);

// A path that is not taken yet; empty when there is none. The folder ends with "/".
QString convertTargetName(const QString &folder, const QString &baseName, const QString &extension);

// The same for a file view (MyThumbView), which the model's folder does not know.
template <class View>
int cleanMetadataOfView(View *view, int cleanFlags)
{
    const int keptProfiles = cleanMetadata(SelectionSource(view->selectionModel()), cleanFlags);
    view->refresh();
    return keptProfiles;
}

template <class View>
void convertIntoOfView(QWidget *parent, View *view, int targetKind)
{
    convertInto(parent, SelectionSource(view->selectionModel()), targetKind);
    view->refresh();
}

} // namespace ItemProcess
