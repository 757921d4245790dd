// Copies or moves files behind the modal progress dialog, and keeps descriptions and the catalog in
// step with each file that arrives. GUI thread; a local object for one operation.
#pragma once

#include "disk/sidefiles/companionfiles.h"
#include "items/model/itemselection.h"
#include "platform/writeas.h"
#include "views/files/copier/qtfilecopier.h"
#include "views/files/descriptioncarrier.h"

#include <QHash>
#include <QMutex>
#include <QObject>
#include <QPointer>
#include <QStringList>

#include <memory>

class ItemData;
class ItemModel;
class QtCopyDialog;
struct CopyPlan;
struct LongWork;

class MyFileDialog : public QObject {
    Q_OBJECT

public:
    explicit MyFileDialog(QWidget *parent = nullptr);
    ~MyFileDialog() override;

    // One left behind would serve nobody, and a copy lack its stars. Other pictures are the callers' choice.
    static ItemSelection withSidecars(const ItemSelection &chosen, bool move);

    void copyFiles(const ItemSelection &chosen, const QString &folder);
    // One target path for each entry, or nothing is done.
    void copyFilesAs(const ItemSelection &selection, const QStringList &targets);
    void moveFiles(const ItemSelection &chosen, const QString &folder, bool keepCurrent = true);

    struct Transfer {
        QString source, target; // the target is what it has become, once the file has arrived
        bool arrived = false;
        bool stays = false; // the source is also needed where it is: a move copies it
        int shot = 0;       // whose sources go together, or not at all
        platform::WriteAs copied = platform::WriteAs::newFile(); // the source, as it was then
    };
    // For photos whose companions have to be safe before anything is deleted: a move only copies, at the price of
    // a rename, and is ended by deleteSources(). Links are followed.
    void transferFiles(QVector<Transfer> *files, bool move);
    // Gives the ratings and categories to the files that have arrived. Answers the sources that could not go.
    static QStringList deleteSources(const QVector<Transfer> &files);
    // A move gives a second name to the file. Where the first one has stayed, the copy gets a content of its own.
    static void separate(const QVector<Transfer> &files);

signals:
    void folderAboutToBeMoved(const QString &pathname);

private:
    struct Request {
        ItemData *item = nullptr; // may be gone by the end; ask the model first
        int imageId = 0;
        bool moves = false;
        Transfer *transfer = nullptr;
        int shot = -1; // in `movedShots`
    };
    struct Arrival {
        Request request;
        QString source, target;
    };
    // A photo that moves with its companions. All get their new names first, and the old ones go together.
    struct MovedShot {
        int awaited = 0;
        QVector<Arrival> arrived;
        QHash<QString, bool> isNew; // by target
    };

    void begin(const ItemSelection &selection, bool move);
    static QVector<Request> requestsFor(const ItemSelection &selection);
    // Answers the places of those that will go; none when the user doesn't want to wait for the disk any longer.
    QVector<int> queue(
        const QVector<Request> &files, const std::function<void(CopyPlan &plan, const LongWork &work)> &makePlan);
    void joinShots();
    void discardWrongSidecars();
    void run();
    QVector<Transfer> endMoves();
    void onStateChanged(QtFileCopier::State state);
    void onFinished(int id, bool error);
    void follow(const Arrival &file);
    void moveInCatalog(const Request &request, const QString &source, const QString &target);
    void copyInCatalog(const QString &source, const QString &target);
    bool isCatalogFolder(const QString &folder);
    void takeOver(const QString &source, const QString &target, bool moved);
    void noteArrival(const Request &request, const QString &source, const QString &target);

    QtFileCopier *copier;
    QPointer<QtCopyDialog> progressDialog;
    QPointer<ItemModel> model;
    QHash<int, Request> requests;
    QVector<MovedShot> movedShots;
    // What the names had belonged to. Shared with the copier's worker, which may outlive the dialog; it has the
    // sidecars while it is at work.
    struct Formerly {
        void look(const QString &file, const QString &target, bool replaces);
        bool wasAnother(const QString &target);
        platform::WriteAs asCopied(const QString &file);

        CompanionFinder finder;
        QSet<QString> replaced;
        QHash<QString, QStringList> sidecars;     // of other photos, by target
        QMutex mutex;                             // of the next, which are asked for while the worker adds to them
        QSet<QString> others;                     // the targets whose marks and description are for another file
        QHash<QString, platform::WriteAs> copied; // the sources
    };
    std::shared_ptr<Formerly> formerly;
    QMultiHash<QString, QString> arrivedPaths; // by the path in lower case
    std::shared_ptr<DescriptionCarrier> descriptions;
    QHash<QString, bool> catalogFolders;
    struct TimedTransaction;
    std::unique_ptr<TimedTransaction> transaction; // while the copier runs
};
