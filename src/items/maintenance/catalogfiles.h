// The catalog file: what the user gave each catalogued file, written as XML or JSON and read back from
// XML. The workers are local objects of their commands (catalogtransfer.h) and run once.
#pragma once

#include "platform/writeas.h"
#include "widgets/threadprogress.h"

struct LongWork;

class MyExportCatalogProcess : public MyProgressThreadBase {
public:
    // Without allFiles, only the files that have a category or are in an album.
    MyExportCatalogProcess(const QString &path, bool withRatingLabel, bool allFiles);

    bool succeeded = false; // or was cancelled, which leaves no file

protected:
    void run() override;

private:
    struct File {
        QString path;
        QString pathBelowBase; // as the catalog stores it, when that begins with "@"
        int rating = 0;
        int colorLabel = 0;
        int sharedMarks = 0; // see CDB::sharedMarks()
        QStringList categories;
        QStringList albums;
    };

    bool readFiles();
    bool writeXml(QIODevice *device) const;
    bool writeJson(QIODevice *device) const;

    const QString path;
    const platform::WriteAs as;
    const bool withRatingLabel;
    const bool allFiles;
    QList<File> files;
};

// To be run with askDiskForMany().
class MyImportCatalogProcess {
public:
    struct Outcome {
        bool succeeded = false; // the whole file was read
        int missingFiles = 0;   // left out: deleted, or on a drive that is not there
    };

    explicit MyImportCatalogProcess(const QString &path)
        : path(path)
    {
    }

    Outcome operator()(LongWork &work) const;

private:
    QString path;
};
