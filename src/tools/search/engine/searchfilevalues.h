// What a search knows of one file. Each part is read when a condition first asks for it, and only once.
// A local object of the thread that tests the file; the search that it points to outlives it.
#pragma once

#include "core/catalogsettings.h"
#include "disk/sidefiles/descriptionfile.h"
#include "image/zovfileinfo.h"
#include "metadata/iptc/iptcfields.h"
#include "metadata/xmp/xmpmetadata.h"
#include "platform/folderlisting.h"

#include <QHash>
#include <QSet>
#include <QVariant>

#include <memory>
#include <mutex>
#include <optional>

// Shared by the files of a search, which come folder by folder.
class SearchContext {
public:
    explicit SearchContext(const CatalogSettings &catalog)
        : catalog(catalog)
    {
    }

    QString description(const QString &path);

    struct Marks {
        int rating, colorLabel;
        QSet<int> categories;
    };
    // The marks of a file that the catalog knows. The catalog is asked once for the whole folder, since threads that
    // each ask for their file wait for each other.
    std::optional<Marks> marks(const QString &path);

    const CatalogSettings catalog; // the user may change the program's own meanwhile

private:
    std::mutex mutex;
    DescriptionFile file;
    QString folderOfMarks;
    QHash<QString, Marks> marksByName;
};

class SearchFileValues {
public:
    SearchFileValues(const QString &path, SearchContext &context)
        : path(path)
        , context(context)
    {
    }
    // A file of the catalog, which keeps what the file holds beside XMP.
    SearchFileValues(const QString &path, int imageId, SearchContext &context)
        : path(path)
        , context(context)
        , imageId(imageId)
    {
    }

    const QString path;

    const platform::FileFacts &facts();
    void setFacts(const platform::FileFacts &known) { fileFacts = known; }
    const ZovFileInfo &information(); // invalid when the file can't be read
    const ZOV_TAG_LIST *exifTags();   // or null
    const IptcFields &iptc();
    const XmpMetadata &xmp();
    QString description() { return context.description(path); }

    // What the catalog has, or will take from the file when its folder is first opened. A text has nothing of it.
    QVariant rating();
    QVariant colorLabel();
    std::optional<QSet<int>> categories();

private:
    bool mayGiveMarks();

    SearchContext &context;
    const int imageId = 0; // in a search of the catalog
    std::optional<platform::FileFacts> fileFacts;
    std::optional<ZovFileInfo> info;
    std::optional<IptcFields> iptcFields;
    std::optional<XmpMetadata> xmpPacket;
    std::optional<std::unique_ptr<ZOV_TAG_LIST, void (*)(ZOV_TAG_LIST *)>> tags;
};
