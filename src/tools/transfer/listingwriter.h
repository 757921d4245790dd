// Lists files in a table or an XML document, with one column for each template. Touches no widgets.
#pragma once

#include <QStringList>

#include <atomic>

class DescriptionFile;
class QTextStream;
class QXmlStreamWriter;

struct ListingWriter {
    enum Format { Text, Csv, Xml };

    int format = Text;
    bool recursive = false; // list the subfolders of listed folders too
    bool imageOnly = false; // only what the image library can read
    bool append = false;
    const std::atomic<bool> *stop = nullptr; // ends the listing early; nothing is written then
    std::atomic<int> *done = nullptr;        // counts the files

    // False when the file can't be written.
    bool write(const QString &path, const QStringList &items, const QStringList &columns);
    // In UTF-8.
    QByteArray listing(const QStringList &items, const QStringList &columns);

private:
    void writeHeader(const QStringList &columns);
    void writeFolder(const QString &folder, const QStringList &columns);
    void writeFile(const QString &path, DescriptionFile &descriptions, const QStringList &columns);
    void writeRow(const QStringList &columns, const QStringList &values);
    bool isStopped() const { return stop && *stop; }

    QTextStream *text = nullptr;
    QXmlStreamWriter *xml = nullptr;
};

// A name that XML allows, which tells of the template.
QString listingElementName(QString column);
