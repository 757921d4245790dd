#include "items/templates/caption.h"

#include "image/zovfileinfo.h"
#include "items/model/iteminfo.h"
#include "items/templates/templateengine.h"

QString expandCaption(
    const QString &templateText, const QString &path, const ZovFileInfo &info, const QString &description)
{
    TemplateData data;
    data.path = QDir::toNativeSeparators(path);
    data.setItemSource(new ItemFileInfo(path));
    data.annotation = description;
    data.flags |= TemplateData::HasAnnotation;
    if (info.isValid()) {
        data.loadedImage = &info.info;
        data.metadata = info.info.metadata;
    }
    data.readCatalogInfo();
    data.keepSlash = 1;
    QString text;
    expandTemplateString(templateText, text, data);
    return text;
}
