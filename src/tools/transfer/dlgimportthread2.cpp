#include "tools/transfer/dlgimportthread2.h"

#include "core/displaytext.h"
#include "core/knownformats.h"
#include "core/mythumbsettings.h"
#include "disk/sidefiles/companionfiles.h"
#include "image/zovfrontend.h"
#include "items/model/iteminfo.h"
#include "items/operations/iptcwriter.h"
#include "items/templates/templatedata.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/writing/xmpfields.h"
#include "widgets/longwork.h"
#include "widgets/notice.h"

QStringList importKeywords(const QString &categories)
{
    QStringList keywords;
    for (const QString &category : categories.split(';', Qt::SkipEmptyParts))
        keywords.append(category.section('|', -1));
    keywords.removeAll(QString());
    keywords.removeDuplicates();
    return keywords;
}

DlgImportThread2::DlgImportThread2(
    const MetadataUpdateOptions &options, bool move, const QString &templatePath, QWidget *parent)
    : options(options)
    , move(move)
    , parentWidget(parent)
    , hasTemplate(!templatePath.isEmpty() && iptcTemplate.loadTemplate(templatePath))
{
}

static QStringList sourcesOf(const QVector<MyFileDialog::Transfer> &files)
{
    QStringList sources;
    for (const MyFileDialog::Transfer &file : files)
        sources.append(file.source);
    return sources;
}

void DlgImportThread2::start(const QVector<ImportedFile> &files, const QString &categories)
{
    keywords = importKeywords(categories);
    QVector<Transfer> transfers;
    for (const ImportedFile &file : files)
        transfers.append({ file.source, file.target });
    MyFileDialog(parentWidget).transferFiles(&transfers, move);

    // A photo leaves its place only together with its companions.
    QSet<int> incomplete;
    QVector<Transfer> arrived, complete;
    for (int i = 0; i < files.size(); ++i) {
        if (transfers[i].arrived) {
            arrived.append(transfers[i]);
        } else {
            incomplete.insert(files[i].group);
            notImported.append(files[i].source);
        }
    }
    for (int i = 0; i < files.size(); ++i) {
        if (!incomplete.contains(files[i].group))
            complete.append(transfers[i]);
    }
    // Who has stopped the writing can begin anew while the sources are there.
    const bool stamped = stampFiles(arrived);
    if (move && stamped)
        notDeleted = MyFileDialog::deleteSources(complete);
    else if (move)
        notDeleted = sourcesOf(complete);
    report();
    if (notImported.isEmpty())
        emit finished();
}

bool DlgImportThread2::stampFiles(const QVector<Transfer> &files)
{
    if (!hasTemplate && keywords.isEmpty())
        return true;
    return runLongWork(tr("Writing metadata..."), [&](LongWork &work) {
        work.count = files.size();
        for (; work.done < files.size(); ++work.done) {
            const QString &path = files[work.done].target;
            if (isPictureOrFilm(path) && (work.stop || !stampFile(path)))
                notStamped.append(path);
        }
    });
}

bool DlgImportThread2::stampFile(const QString &path) const
{
    const KeptFileStamp stamp(path, true);
    const bool templateWritten = !hasTemplate || writeTemplate(path);
    return (keywords.isEmpty() || writeKeywords(path)) && templateWritten;
}

// Only JPEG files get it.
bool DlgImportThread2::writeTemplate(const QString &path) const
{
    EditedMetadata metadata = readEmbeddedMetadata(path);
    if (metadata.formatIndex < 0 || metadata.formatIndex != knownFormatIndex(KnownFormat::Jpeg))
        return true;
    IptcRecord present, record;
    readIptcRecord(metadata.blocks, &present, IptcUtf8);
    IptcFields fields;
    fields.fromRecord(&present, true, true);
    fields.merge(iptcTemplate, 1);

    TemplateData context;
    context.flags = TemplateData::NoCounter;
    context.setItemSource(new ItemFileInfo(path));
    context.metadata = metadata.blocks;
    context.path = path;
    composeIptcRecord(fields, context, IptcOnly, 0, &record, metadata.blocks);
    // Programs that find a text in XMP don't look further.
    const bool hasXmp = zovHasMetadataBlock(metadata.blocks, ZOV_BLOCK_XMP);
    return writeIptcMetadata(&metadata.blocks, &record, hasXmp ? IptcAndXmp : IptcOnly,
               MyThumbSettings::instance()->metadataOptions.utf8Save)
        && writeIptcXmpToFile(path, metadata.blockData(ZOV_BLOCK_PHOTOSHOP), metadata.blockData(ZOV_BLOCK_XMP)) == 0;
}

bool DlgImportThread2::writeKeywords(const QString &path) const
{
    const QVariantMap fields{ { addedKeywordsKey, keywords } };
    MetadataUpdateOptions target = options;
    target.exportFlags = MetadataUpdateOptions::ExportXmp | MetadataUpdateOptions::ExportIptc;
    if (!writeXmpFieldsToFile(path, fields, XmpAlsoIptc, target))
        return false;
    // A sidecar that came along is what the program will read.
    const MetadataUpdateOptions &settings = MyThumbSettings::instance()->metadataOptions;
    if (options.updateFlags != -1 || !settings.updateSidecar || ZOV::findXmpSidecar(path).isEmpty())
        return true;
    target.updateSidecar = true;
    return writeXmpFieldsToFile(path, fields, XmpAlsoIptc, target);
}

void DlgImportThread2::report() const
{
    QStringList parts;
    const auto add = [&](const QString &text, const QStringList &files) {
        if (!files.isEmpty())
            parts.append(text + '\n' + firstNames(files));
    };
    add(tr("%n file(s) were not imported and are still in their place:", nullptr, notImported.size()), notImported);
    add(tr("%n imported file(s) could not take the metadata:", nullptr, notStamped.size()), notStamped);
    add(tr("%n file(s) were imported, but could not be removed from the source folder:", nullptr, notDeleted.size()),
        notDeleted);
    add(tr("%n file(s) have no date and were left out:", nullptr, undated.size()), undated);
    if (!parts.isEmpty())
        showMessage(parentWidget, tr("Import"), parts.join("\n\n"));
}

#include "moc_dlgimportthread2.cpp"
