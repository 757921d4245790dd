// The text of every template field for one file. What is missing gives an empty text. Any thread.
#pragma once

#include "items/templates/templatedata.h"
#include "items/templates/templatefieldtable.h"

#include <utility>

void evaluateTemplateField(
    const TemplateField &field, QString &output, const QString &format, const TemplateData &data);
// Applies a value format and makes the value safe for where it goes. `id` is 0 for a value that has no row.
QString finishTemplateValue(QString value, int id, const QString &format, const TemplateData &data);

// Size, resolution and coding of the picture, or of the one being written.
QString templateImageField(int id, const TemplateData &data);
QString templateImageProperties(const TemplateData &data);

// `directories` holds ZOV_IFD_... bits.
QString templateExifField(int id, int tag, int directories, const TemplateData &data);
QString templateExifDate(int id, const QString &format, const TemplateData &data);
QString templateMetaDate(int id, const QString &format, int keepSlash, const TemplateData &data);
QString templateLocationCode(const TemplateData &data);
QString templateLensId(const TemplateData &data);
QString templateIptcField(int id, int dataset, const TemplateData &data);
QString templateXmpField(const TemplateData &data, const QString &property);
QString templateColorProfile(const TemplateData &data);
// What image generators leave in text chunks: the "parameters" text, or else the prompt's JSON.
QString templateAiParameterField(const TemplateData &data, const QString &key, bool parameters);
QString templateCategories(const TemplateData &data);
