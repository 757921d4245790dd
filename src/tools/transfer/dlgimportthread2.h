// Carries out a planned import: brings the files to their places, stamps them with categories and an IPTC template,
// and only then deletes the sources of a move. No thread, despite its name; lives on the GUI thread for one import.
#pragma once

#include "core/metadataupdateoptions.h"
#include "metadata/iptc/iptcfields.h"
#include "tools/transfer/dlgimportthread.h"
#include "views/files/myfiledialog.h"

struct LongWork;

class DlgImportThread2 : public QObject {
    Q_OBJECT

public:
    // An empty template path: no template.
    DlgImportThread2(const MetadataUpdateOptions &options, bool move, const QString &templatePath, QWidget *parent);

    // Returns when all is done, and then tells the user which files it could not bring, stamp or delete.
    void start(const QVector<ImportedFile> &files, const QString &categories);

    QStringList undated; // what the planning has left out, for the report

signals:
    void finished(); // with every file in its place

private:
    using Transfer = MyFileDialog::Transfer;

    void findCategories(const QString &text);
    QVector<Transfer> takeCompleteShots(const QVector<ImportedFile> &files, const QVector<Transfer> &transfers,
        QVector<Transfer> *arrived, QSet<QString> *leaving);
    static void unlock(const QVector<Transfer> &files);
    bool stampFiles(const QVector<Transfer> &files);
    bool stampFile(const QString &path);
    bool writeTemplate(const QString &path);
    bool writeKeywords(const QString &path) const;
    void assignCategories(const QVector<Transfer> &files);
    void assignCategories(const QVector<Transfer> &files, LongWork &work);
    void report() const;

    const MetadataUpdateOptions options;
    const bool move;
    QWidget *const parentWidget;
    IptcFields iptcTemplate;
    const bool hasTemplate;
    QVector<int> categories; // by id
    QStringList keywords;    // their paths, as files get them
    QStringList notImported, notStamped, withoutTemplate, notDeleted;
};
