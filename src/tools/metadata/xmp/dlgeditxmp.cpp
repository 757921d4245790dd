#include "tools/metadata/xmp/dlgeditxmp.h"

#include "core/mythumbsettings.h"
#include "metadata/writing/photometadata.h"
#include "metadata/writing/xmpfields.h"
#include "metadata/xmp/xmpmetadata.h"
#include "tools/metadata/xmp/xmpjob.h"
#include "tools/metadata/xmp/xmptemplate.h"
#include "ui_dlgeditxmp.h"

DlgEditXMP::DlgEditXMP(QWidget *parent)
    : MetadataDialog("XMP", parent)
    , ui(new Ui::DlgEditXMP)
{
    ui->setupUi(this);
    setControls({ ui->photo, ui->buttonBox, ui->pbLoad, ui->pbSave, ui->pbClear, ui->cbClearFields });
    ui->widget->buildFields([this] { return usesPlaceholders(); },
        [this](const QString &, const QString &placeholder) { return expandPlaceholder(placeholder); });
    connect(ui->widget, &EditXMPWidget::hasChanged, this, &DlgEditXMP::markChanged);
}

DlgEditXMP::~DlgEditXMP() = default;

void DlgEditXMP::readSettings(const QSettings &settings)
{
    ui->widget->readSettings(settings);
}

void DlgEditXMP::saveSettings(QSettings &settings)
{
    ui->widget->saveSettings(settings);
    ui->widget->saveFieldHistory();
}

void DlgEditXMP::setMultipleSelectionEnabled(bool enabled)
{
    ui->widget->setMultipleSelectionEnabled(enabled);
}

bool DlgEditXMP::readFile(const QString &path)
{
    const EditedMetadata metadata = ::readMetadata(path);
    return readMetadata(metadata.blocks) && (metadata.fromSidecar || metadata.formatIndex >= 0);
}

bool DlgEditXMP::readMetadata(const ZOV_METADATA_BLOCK *blocks)
{
    const XmpMetadata xmp(blocks);
    fileValues = xmp.propertyMap();
    // Translations are neither shown nor changed.
    for (const char *key : { "dc.title", "dc.description", "dc.rights", "xmpRights.UsageTerms" }) {
        if (const QStringList texts = fileValues.value(key).toStringList(); texts.size() > 1)
            fileValues[key] = texts.first();
    }
    QStringList flat, hierarchical;
    if (xmp.keywords(flat, hierarchical))
        fileValues[allKeywordsKey] = combinedKeywords(flat, hierarchical);
    return xmp.isValid();
}

void DlgEditXMP::showMetadata()
{
    ui->widget->setValues(fileValues);
}

void DlgEditXMP::clearFields()
{
    ui->widget->setValues({});
}

bool DlgEditXMP::checkRequired()
{
    return ui->widget->checkRequired();
}

int DlgEditXMP::writeFlags() const
{
    return ui->widget->mode() == EditXMPWidget::XmpAndIptc ? XmpAlsoIptc : 0;
}

static QStringList missingFrom(const QStringList &list, QStringList keywords)
{
    for (const QString &keyword : list)
        keywords.removeAll(keyword);
    return keywords;
}

// Fields that show what the file holds are not written again: another program may have changed them meanwhile.
QVariantMap DlgEditXMP::changedValues() const
{
    QVariantMap values = ui->widget->values();
    const auto texts = [](const QVariant &value) {
        QStringList list = value.toStringList();
        list.removeAll(QString());
        return list;
    };
    for (const QString &key : values.keys()) {
        const QStringList shown = texts(values[key]);
        if (shown == texts(fileValues.value(key)) || (shown.isEmpty() && hidesMetadata()))
            values.remove(key);
    }
    if (values.contains(allKeywordsKey)) {
        const QStringList old = fileValues.value(allKeywordsKey).toStringList();
        const QStringList shown = values.take(allKeywordsKey).toStringList();
        values[addedKeywordsKey] = missingFrom(old, shown);
        if (!hidesMetadata())
            values[removedKeywordsKey] = missingFrom(shown, old);
    }
    return values;
}

bool DlgEditXMP::writeFiles(const ItemSelection &files, bool all)
{
    if (!all)
        return runXmpJob(this, files, changedValues(), writeFlags());
    const int flags = writeFlags() | (ui->widget->addsKeywords() ? XmpAddKeywords : 0)
        | (ui->widget->replacesOnlyEmpty() ? XmpOnlyWhereEmpty : 0);
    return runXmpJob(this, files, ui->widget->valuesForAll(), flags);
}

MetadataEdits::Change DlgEditXMP::pictureChange() const
{
    return [values = changedValues(), flags = writeFlags(), options = MyThumbSettings::instance()->metadataOptions](
               ZOV_METADATA_BLOCK **blocks) { return applyXmpFields(blocks, values, flags, options); };
}

void DlgEditXMP::loadTemplate()
{
    ui->widget->loadTemplate();
}

bool DlgEditXMP::saveTemplate(const QString &path)
{
    return saveXmpTemplate(path, ui->widget->values());
}

#include "moc_dlgeditxmp.cpp"
