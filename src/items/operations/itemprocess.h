// Commands that change the files of a list. They return when the work is done or the user has stopped it, and show
// their own progress, questions and warnings. GUI thread.
#pragma once

#include "items/model/selectionsource.h"
#include "items/operations/writtenfile.h"

#include <QRect>

#include <functional>

class DescriptionFile;
class QWidget;
struct FaceChange;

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

// Changes the files of a list: on workers, with progress and a Stop button when it lasts. Whatever must be asked has
// been asked. Answers the files that failed. `severalAtOnce`: the work is called from several threads, in no order.
// `others` are files that the list doesn't show; they come last.
using FileWork = std::function<Written(const QString &path)>;
QStringList rewriteFiles(ItemModel *list, const QVector<int> &rows, const FileWork &work, bool severalAtOnce = false,
    const QStringList &others = {});
// The same for work that also changes descriptions.
QStringList rewriteDescribedFiles(ItemModel *list, const QVector<int> &rows,
    const std::function<Written(const QString &path, DescriptionFile &descriptions)> &work);
// One message with their names, if there are any.
void reportFailures(QWidget *parent, const QStringList &files);

// The list names the files that fail (writeFailed).
struct Cleaned {
    QStringList photos;
    int keptProfiles = 0; // against the flags, since the colours would change without them
};
Cleaned cleanMetadata(const SelectionSource &source, int cleanFlags);
void rebuildExifThumbnail(const SelectionSource &source);
void rotateExifThumbnail(const SelectionSource &source, int angle);
// A null text is left as it is. False when a file failed.
bool setDescriptions(
    ItemModel *list, const QVector<int> &rows, const QString &description, const QString &comment, bool alsoXmp);
// As XmpMetadata::changeFaces() does it. False for a file that failed.
bool writeFaces(ItemModel *list, const QVector<int> &rows, const QList<FaceChange> &changes, const QSize &size);

// These first ask what has to be asked about any of the files, and in the end name those that were left alone.
void losslessCrop(QWidget *parent, const SelectionSource &source, const QRect &rect, bool backup);
void losslessTransformation(QWidget *parent, const SelectionSource &source, int type, bool backup);
// The browser's rotate commands: by the EXIF orientation, losslessly or by saving again.
void losslessOnThumbView(QWidget *parent, const SelectionSource &source, int angle, bool backup);

// Saves copies beside the files.
void convertInto(QWidget *parent, const SelectionSource &source, int targetKind);
// Asks about those of the losses (a Loss::Flag each) that concern what travels with a picture.
bool confirmMetadataLoss(QWidget *parent, uint losses);

// The same for a file view (MyThumbView), which the model's folder does not know.
template <class View>
Cleaned cleanMetadataOfView(View *view, int cleanFlags)
{
    Cleaned cleaned = cleanMetadata(SelectionSource(view->selectionModel()), cleanFlags);
    view->refresh();
    return cleaned;
}

template <class View>
void convertIntoOfView(QWidget *parent, View *view, int targetKind)
{
    convertInto(parent, SelectionSource(view->selectionModel()), targetKind);
    view->model()->checkContentOfCurrent(); // selects the copies, which refresh() doesn't
    view->setSort(-1, view->currentSortOrder());
}

} // namespace ItemProcess
