// Carries out a planned import: brings the files to their places, stamps them with keywords and an IPTC template,
// and only then deletes the sources of a move. No thread, despite its name; lives on the GUI thread for one import.
#pragma once

#include "core/metadataupdateoptions.h"
#include "metadata/iptc/iptcfields.h"
#include "tools/transfer/dlgimportthread.h"
#include "views/files/myfiledialog.h"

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

    bool stampFiles(const QVector<Transfer> &files);
    bool stampFile(const QString &path) const;
    bool writeTemplate(const QString &path) const;
    bool writeKeywords(const QString &path) const;
    void report() const;

    const MetadataUpdateOptions options;
    const bool move;
    QWidget *const parentWidget;
    IptcFields iptcTemplate;
    const bool hasTemplate;
    QStringList keywords;
    QStringList notImported, notStamped, notDeleted;
};

// The last levels of the categories, each once: "Places|France|Paris;Family" gives "Paris" and "Family".
QStringList importKeywords(const QString &categories);
