#include "items/operations/iptcwriter.h"

#include "core/mythumbsettings.h"
#include "image/zovfrontend.h"
#include "items/operations/filewriters.h"
#include "items/templates/templateengine.h"
#include "metadata/iptc/iptcfields.h"
#include "metadata/iptc/iptctemplate.h"
#include "metadata/writing/photometadata.h"
#include "metadata/xmp/iptcxmpmap.h"

namespace {

bool isEditedDataset(int dataset)
{
    return isIptcFieldDataset(dataset) || dataset == IptcDateCreated || dataset == IptcTimeCreated
        || dataset == IptcReleaseDate || dataset == IptcReleaseTime;
}

// What the file holds already is no template, whatever braces its author put into it.
QByteArrayList expandedValues(
    const IptcFields &fields, int dataset, const ZOV_IPTC *fileValues, const TemplateData &context)
{
    const bool isDate = dataset == IptcDateCreated || dataset == IptcReleaseDate;
    const QByteArrayList stored = iptcValues(fileValues, dataset);
    QByteArrayList values;
    for (QString text : fields.fields.value(dataset).toStringList()) {
        if (!isDate && text.contains('{') && !stored.contains(text.toUtf8()))
            expandTemplateString(text, text, context);
        if (!text.isEmpty())
            values.append(text.toUtf8());
    }
    return values;
}

// What the user sees as the caption is what "{IPTC:Caption}" stands for, also where only XMP has it.
EditedMetadata withShownTexts(const ZOV_METADATA_BLOCK *blocks, const ZOV_IPTC *fromXmp)
{
    EditedMetadata shown(blocks);
    IptcRecord texts(*fromXmp);
    keepIptcOnlyDatasets(blocks, &texts);
    storeIptcRecord(&shown.blocks, &texts, true, false);
    return shown;
}

} // namespace

EditedMetadata readIptcSource(const QString &path, int mode)
{
    return mode == IptcOnly ? readEmbeddedMetadata(path) : readMetadata(path);
}

bool composeIptcRecord(const IptcFields &fields, const TemplateData &file, int mode, int flags, ZOV_IPTC *result,
    const ZOV_METADATA_BLOCK *blocks)
{
    IptcRecord fileValues;
    const bool fromXmp = readIptcByMode(blocks, mode, &fileValues);
    if (fromXmp && mode == XmpAndIptc) // new keywords come to those that only IPTC data tell
        keepIptcOnlyDatasets(blocks, &fileValues);
    TemplateData context = file;
    EditedMetadata shown;
    if (fromXmp) {
        shown = withShownTexts(file.metadataList(), &fileValues);
        context.metadata = shown.blocks;
    }

    result->utf8 = 1;
    for (int dataset = 0; dataset < IptcDatasetCount; ++dataset) {
        if (isEditedDataset(dataset))
            setIptcValues(result, dataset, expandedValues(fields, dataset, &fileValues, context));
        else if (!(flags & IptcWriteOptions::OnlyNewValues))
            setIptcValues(result, dataset, iptcValues(&fileValues, dataset));
    }
    expandDatePlaceholder(context.path, context.metadataList(), result, IptcDateCreated, IptcTimeCreated);
    expandDatePlaceholder(context.path, context.metadataList(), result, IptcReleaseDate, IptcReleaseTime);
    if (flags & IptcWriteOptions::OnlyNewValues)
        return iptcValues(result, IptcKeywords) != iptcValues(&fileValues, IptcKeywords);

    zovIptcMergeSelected(result, &fileValues, flags);
    for (int dataset : iptcListDatasets) {
        const QByteArrayList added = iptcValues(result, dataset);
        QByteArrayList values = iptcValues(&fileValues, dataset);
        if (flags & IptcWriteOptions::AppendToLists) {
            std::copy_if(added.begin(), added.end(), std::back_inserter(values),
                [stored = values](const QByteArray &value) { return !stored.contains(value); });
            setIptcValues(result, dataset, values);
        } else if (flags & IptcWriteOptions::KeepWhereNewIsEmpty && added.isEmpty()) {
            setIptcValues(result, dataset, values);
        }
    }
    if (fromXmp && mode == XmpAndIptc)
        keepIptcOnlyDatasets(blocks, result);
    return iptcValues(result, IptcKeywords) != iptcValues(&fileValues, IptcKeywords);
}

bool writeIptcToBitmap(const QString &path, ZOV_METADATA_BLOCK **blocks, const IptcFields &fields, int mode)
{
    TemplateData context = TemplateData::forMetadataOf(path);
    context.metadata = *blocks;
    IptcRecord record;
    composeIptcRecord(fields, context, mode, 0, &record, *blocks);
    const bool keepUtf8 = MyThumbSettings::instance()->metadataOptions.utf8Save;
    return writeIptcMetadata(blocks, &record, mode, keepUtf8, true, fields.changed);
}

Written writeIptcFields(const QString &path, const IptcFields &fields, const IptcWriteOptions &options)
{
    ZovFileInfo file;
    if (!ZOV::loadInfo(path, file, true))
        return Written::Failed;
    const MetadataUpdateOptions &settings = MyThumbSettings::instance()->metadataOptions;
    const auto change = [&](ZOV_METADATA_BLOCK **blocks) {
        TemplateData context = TemplateData::forMetadataOf(path, &file.info);
        context.metadata = *blocks;
        IptcRecord record;
        const bool keywordsChanged = composeIptcRecord(fields, context, options.mode, options.flags, &record, *blocks);
        const bool withKeywords = options.mode == IptcAndXmp ? keywordsChanged : options.mode != IptcOnly;
        return writeIptcMetadata(blocks, &record, options.mode, settings.utf8Save, withKeywords, fields.changed);
    };
    return writeChange(path, change, options.keepDate);
}

Written writeImportTemplate(const QString &path, const IptcFields &iptcTemplate)
{
    const auto change = [&](ZOV_METADATA_BLOCK **blocks) {
        // Programs that find a text in XMP don't look further.
        const int mode = zovHasMetadataBlock(*blocks, ZOV_BLOCK_XMP) ? IptcAndXmp : IptcOnly;
        IptcRecord present;
        readIptcByMode(*blocks, mode, &present);
        IptcFields fields;
        fields.fromRecord(&present, true);
        fields.merge(iptcTemplate, 1);
        return writeIptcToBitmap(path, blocks, fields, mode);
    };
    return writeIntoFile(path, change, true);
}
