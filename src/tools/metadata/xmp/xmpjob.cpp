#include "tools/metadata/xmp/xmpjob.h"

#include "core/appsettings.h"
#include "core/mythumbsettings.h"
#include "image/zovfrontend.h"
#include "items/model/itemmodel.h"
#include "items/model/selectionsource.h"
#include "items/operations/filewriters.h"
#include "items/operations/itemprocess.h"
#include "items/templates/templateengine.h"
#include "metadata/writing/xmpfields.h"
#include "metadata/xmp/xmpmetadata.h"
#include "tools/metadata/xmp/editxmpwidget.h"
#include "tools/metadata/xmp/xmptemplate.h"
#include "widgets/notice.h"

#include <QMessageBox>

#include <atomic>

// What the file holds already is no template, whatever braces its author put into it.
static QVariantMap expandedValues(const QString &path, QVariantMap values)
{
    const auto hasPlaceholder
        = [](const QVariant &value) { return value.toStringList().join(QString()).contains('{'); };
    ZovFileInfo file;
    if (std::none_of(values.begin(), values.end(), hasPlaceholder) || !ZOV::loadInfo(path, file, true))
        return values;
    const TemplateData context = TemplateData::forMetadataOf(path, &file.info);
    const XmpMetadata xmp(file.info.metadata);
    for (const QString &key : values.keys()) {
        QStringList texts = values[key].toStringList();
        if (!hasPlaceholder(texts))
            continue;
        const QStringList stored = xmp.values(key.toUtf8());
        if (texts.first() == dateTakenPlaceholder) {
            if (!stored.isEmpty())
                values.remove(key);
            continue;
        }
        for (QString &text : texts) {
            if (text.contains('{') && !stored.contains(text))
                expandTemplateString(QString(text), text, context);
        }
        values[key] = texts.size() == 1 ? QVariant(texts.first()) : QVariant(texts);
    }
    return values;
}

Written writeXmpValues(const QString &path, const QVariantMap &values, int flags)
{
    return writeXmpFields(path, expandedValues(path, values), MyThumbSettings::instance()->metadataOptions, flags);
}

bool runXmpJob(QWidget *parent, const ItemSelection &files, const QVariantMap &values, int flags)
{
    const QPointer<ItemModel> model = qobject_cast<ItemModel *>(files.model());
    const QPointer<QWidget> window = parent;
    std::atomic<int> begun{ 0 };
    const auto write = [&](const QString &path) {
        ++begun;
        return writeXmpValues(path, values, flags);
    };
    const QVector<int> rows = files.rows();
    const QStringList failed = ItemProcess::rewriteFiles(model, rows, write, true);
    if (model)
        model->updateCatalogCategoriesOfSelection(files);
    ItemProcess::reportFailures(window, failed);
    return failed.isEmpty() && begun == rows.size();
}

bool applyXmpTemplateToSelection(QWidget *parent, const SelectionSource &source, const QString &templatePath)
{
    const ItemSelection files = source.persistentSelection(SelectionSource::Selected | SelectionSource::ToChange);
    if (files.isEmpty())
        return true;
    QVariantMap values;
    if (!readXmpTemplate(templatePath, values)) {
        showMessage(parent, EditXMPWidget::tr("Error"),
            EditXMPWidget::tr("The template \"%1\" cannot be read.").arg(templatePath), QMessageBox::Critical);
        return false;
    }
    const QStringList keywords = keywordsOfValues(values);
    values.remove("dc.subject");
    values.remove("lr.hierarchicalSubject");
    if (!keywords.isEmpty())
        values[allKeywordsKey] = keywords;
    values["xmp.ModifyDate"] = QDateTime::currentDateTime().toString(Qt::ISODate);
    const int mode = AppSettings::instance()->settings().value("XMP/mode", EditXMPWidget::XmpAndIptc).toInt();
    // A template completes what the files have, as an IPTC template does.
    return runXmpJob(parent, files, values, XmpAddKeywords | (mode == EditXMPWidget::XmpAndIptc ? XmpAlsoIptc : 0));
}
