// The browser's commands that hand the selection to a tool, another program or a web service. A child
// of the browser window.
#pragma once

#include "browser/browserparts.h"

#include <QObject>

#include <functional>

class QAction;
class SelectionSource;
class Subject;

class SelectionTools : public QObject {
public:
    explicit SelectionTools(const BrowserParts &parts);

    // The selected files, for SelectionSource's flags, as the user sees them.
    Subject subject(int flags) const;

    void packIntoArchive();
    void convertInto(int format);
    // In a dialog or, if the user prefers it, in a tab.
    void convertInBatch();
    void compare();
    void sendByEmail();
    void sendByFtp();
    void uploadToWeb();
    void showProperties();
    void showOnMap(const QString &service);
    void exportKml();
    void importCatalog();
    void editIptc();
    void editXmp();
    void editPosition();
    void editDates();
    void editComment();
    void transferMetadata();
    void addBanner();
    void makeContactSheet();
    void makeMultiPageFile();
    void splitPictures();
    void joinPictures();
    void setWallpaper();
    void exportPicture();
    void importFiles();
    void makeSlideshow();
    void makeVideoGalleries();
    void listFiles();
    void printPictures();
    void findSimilarFiles();
    void nameFaces();
    // Without a folder, in the one that is shown.
    void searchFiles(const QString &name = QString(), const QString &folder = QString());
    // A tool-bar button of the user's own, whose data are a program, template or script and the arguments.
    void runButton(const QAction *button);

private:
    SelectionSource committedSelection() const;
    // The shown folder; for search results and the like, the one that is marked in the tree.
    QString operationFolder() const;
    void runConvertDialog(const QString &scriptPath = QString());
    // What changes files: the list rests meanwhile. `edit` answers whether something was written.
    void editFiles(const std::function<bool(const SelectionSource &files)> &edit);

    const BrowserParts &parts;
};
