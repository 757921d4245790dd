// Writes a viewer's image to disk, with all the questions on the way. Every answer of true means
// that the file is written; after a failure the user has been told, and the edits are still there.
// A part of the window.
#pragma once

#include "image/bitmap.h"
#include "image/savesettings.h"
#include "items/operations/exporttarget.h"
#include "metadata/xmp/xmppackets.h"

#include <QObject>

#include <optional>

class AbstractViewWindow;
class MySaveProcess;

class ViewSaver : public QObject {
    Q_OBJECT

public:
    explicit ViewSaver(AbstractViewWindow *window);

    // `hasAnswered`: the user has just answered a question, perhaps by a double click.
    bool canLeaveImage(bool hasAnswered = false);
    bool canDropEdits();
    bool save();
    // With `saveAs` the window goes on with the new file, else it keeps its own.
    bool saveCurrent(bool saveAs);
    void saveSelection();
    void exportImage();
    void saveToolResult(const Bitmap &bitmap, bool askForName, bool goOn);

    // A question or the write is under way: the image must not be replaced.
    bool isBusy() const { return busy; }
    void noteLoadedFile();

private:
    enum Answer { Save, SaveAs, Discard, Cancel };
    struct Target {
        explicit operator bool() const { return !path.isEmpty(); }

        QString path;
        platform::WriteAs as = platform::WriteAs::newFile(); // the file that the user was asked about
        std::optional<ExportTarget> replaced;                // the same, when the name was chosen in a dialog
        SaveSettings *options = nullptr;
        int format = -1;
        bool formatChosen = false; // by the user, in the dialog
        bool leftAsItWas = false;
    };

    bool prepareImage();
    bool settleEdits(bool hasAnswered);
    Answer askSaveChanges(bool hasAnswered);
    uint lossesInPlace() const;
    bool canWriteInPlace() const;
    bool isNewPicture() const; // one in no file yet
    bool isForNewFile() const;
    QString newFileText() const;
    bool isInFile() const;
    Answer confirmPoorerFile(uint losses);
    bool confirmOverwrite(Target *target);
    bool hasOnlyEditedTexts() const;
    bool writeEditedTexts();
    Target saveBitmap(const Bitmap &bitmap);
    Target saveUnderNewName(const Bitmap &bitmap, bool asCopy, bool besideFile = false);
    // What must not or shall not replace the file is proposed a name beside it.
    Target chooseTarget(const Bitmap &bitmap, bool asCopy, bool besideFile);
    bool confirmWrite(const Bitmap &bitmap, const Target &target);
    ForgetOldPixels forgetterFor(const Bitmap &bitmap) const;
    uint lossesByEdits(const Bitmap &bitmap) const;
    void runSaveProcess(MySaveProcess &process, const Bitmap &bitmap, const QString &source);
    bool write(const Bitmap &bitmap, const Target &target, const QString &source);
    void adopt(const Target &target);
    void showIfReplaced(const QString &written);

    // From "Don't ask again": for all windows, until the program ends.
    static inline bool savesUnasked = false;

    AbstractViewWindow *const window;
    // The program's own. For a copy that the window has gone on with, the copy's: the window still knows what it lacks.
    SaveSettings *optionsOfShown;
    SaveSettings optionsOfCopy; // whatever later copies get
    uint lossesWhenLoaded = 0;
    bool writtenWithLoss = false;
    bool busy = false;
    bool leavingAllowed = false;
};
