#include "core/appsettings.h"
#include "core/mythumbsettings.h"
#include "image/loadoptions.h"
#include "tests/support/testing.h"

#include <QSemaphore>

#include <thread>

static QList<int> settingsNow()
{
    return { MyThumbSettings::instance()->commentCodec, MyThumbSettings::instance()->metadataOptions.colorLabels.size(),
        LoadOptions::instance()->PDFDpi, AppSettings::instance()->undoMax };
}

// As OK in the settings dialog does
static void changeSettings(int value)
{
    MyThumbSettings::instance()->commentCodec = value;
    MyThumbSettings::instance()->metadataOptions.colorLabels = QVector<MetadataUpdateEntry>(value);
    *LoadOptions::instance() = LoadOptions();
    LoadOptions::instance()->PDFDpi = value;
    AppSettings::instance()->undoMax = value;
}

namespace {

struct Job : QThread {
    void run() override
    {
        changed.acquire();
        seen = settingsNow();
        std::thread(withSettings([this] { seenByItsOwnJob = settingsNow(); })).join();
    }

    QSemaphore changed;
    QList<int> seen, seenByItsOwnJob;
};

} // namespace

class JobSettingsTest : public QObject {
    Q_OBJECT

private slots:
    void cleanup()
    {
        MyThumbSettings::destroyInstance();
        AppSettings::destroyInstance();
        *LoadOptions::instance() = LoadOptions();
    }

    void jobsGoOnWithTheSettingsOfTheirStart()
    {
        const QList<int> atStart{ 1, 1, 1, 1 }, later{ 2, 2, 2, 2 };
        Job job;
        changeSettings(1);
        giveSettings(&job);
        job.start();
        QList<int> seenByFunction;
        const auto function = withSettings([&] { seenByFunction = settingsNow(); });
        changeSettings(2);
        std::thread(function).join();
        job.changed.release();
        job.wait();
        QCOMPARE(job.seen, atStart);
        QCOMPARE(job.seenByItsOwnJob, atStart);
        QCOMPARE(seenByFunction, atStart);
        QCOMPARE(settingsNow(), later);

        job.changed.release();
        giveSettings(&job);
        job.start();
        job.wait();
        QCOMPARE(job.seen, later);
    }

    // The catalog's rows are stored anew at once when that changes.
    void allJobsKnowTheBasePathOfTheCatalog()
    {
        QString stored;
        catalogSettings().basePath = "/photos/";
        const auto function = withSettings([&] { stored = catalogSettings().toStoredPath("/pictures/2024/"); });
        catalogSettings().basePath = "/pictures/";
        std::thread(function).join();
        QCOMPARE(stored, "@2024/");
    }
};

TEST_CLASS(JobSettingsTest)
#include "jobsettings_test.moc"
