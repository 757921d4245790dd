// Whether a list says the same of a file with and without thumbnails, and when it comes from the catalog.
#include "catalog/cdb.h"
#include "image/zovfrontend.h"
#include "items/model/itemdata.h"
#include "items/templates/templatedata.h"
#include "items/templates/templateengine.h"
#include "items/thumbnails/thumbloader.h"
#include "tests/image/testimages.h"
#include "tests/support/madefiles.h"

#include <QDirIterator>

using namespace testing;

class FileDescriptionTest : public QObject {
    Q_OBJECT

    static QStringList filesBelow(const QString &folder)
    {
        QStringList files;
        QDirIterator entries(folder, QDir::Files, QDirIterator::Subdirectories);
        while (entries.hasNext())
            files.append(entries.next());
        files.sort();
        return files;
    }

    static QString described(const ItemData &item)
    {
        const ZovFileInfo &file = item.imageInfo();
        const ZOV_FILEINFO &info = file.info;
        TemplateData data;
        item.fillTemplateData(data);
        QString profile;
        expandTemplate(profile, "{Color Profile}", item.folderPath(), item.fileName(), data);
        QStringList texts{ QString::number(file.content), item.typeText(), QString::fromLatin1(info.compressionText),
            item.comment(), profile };
        for (int number : { info.width, info.height, int(info.xDpi), int(info.yDpi), int(info.bitsPerComponent),
                 int(info.components), int(info.colorModel), int(info.compression), info.imageCount,
                 int(item.flags()
                     & (ItemData::HasExif | ItemData::HasXmp | ItemData::HasIptc | ItemData::HasIccProfile)) })
            texts.append(QString::number(number));
        return texts.join(' ');
    }

    static QStringList visit(const QStringList &paths, bool thumbnails, CDB *catalog)
    {
        QVector<ItemData *> items;
        for (const QString &path : paths)
            items.append(new ItemData(QFileInfo(path)));
        ThumbLoaderThread loader;
        loader.setFileList(QString(), items, 96, 96, 192, 144, thumbnails, false, catalog);
        if (QTest::qWaitFor([&] { return !loader.isBusy(); }, 10 * patienceMs)) {
            for (const auto &[item, result] : loader.takeResults())
                item->setImageInfo(*result);
        }
        QStringList descriptions;
        for (const ItemData *item : qAsConst(items))
            descriptions.append(described(*item));
        loader.clear();
        qDeleteAll(items);
        return descriptions;
    }

private slots:
    void initTestCase() { startImageLibrary(); }

    void everyRoadTellsTheSame()
    {
        QStringList files = filesBelow(dataPath("read"));
        files.removeOne(dataPath("read/emf/huge-device.emf")); // only a small picture of it can be drawn
        const QStringList wanted = visit(files, false, nullptr);
        const struct {
            const char *name;
            QStringList descriptions;
        } visits[] = {
            { "with thumbnails", visit(files, true, nullptr) },
            { "first visit", visit(files, true, CDB::instance()) },
            { "from the catalog", visit(files, true, CDB::instance()) },
        };
        int differences = 0;
        for (const auto &visit : visits) {
            for (int i = 0; i < files.size(); ++i) {
                if (visit.descriptions[i] != wanted[i] && ++differences)
                    qWarning().noquote() << files[i] + ',' << visit.name << "\n " << wanted[i] << "\n "
                                         << visit.descriptions[i];
            }
        }
        QCOMPARE(differences, 0);
    }
};

TEST_CLASS(FileDescriptionTest)
#include "filedescription_test.moc"
