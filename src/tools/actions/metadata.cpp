// Actions on what a picture carries besides its pixels, and the change to another colour profile.
#include "core/mythumbsettings.h"
#include "items/operations/iptcwriter.h"
#include "items/templates/templatedata.h"
#include "libzov/core/zov.h"
#include "metadata/cleaning.h"
#include "metadata/icc/colorprofile.h"
#include "metadata/iptc/iptcfields.h"
#include "metadata/writing/xmpfields.h"
#include "tools/actions/actionfamilies.h"
#include "tools/actions/dlgconvertiptc.h"
#include "tools/actions/fieldpanel.h"
#include "tools/actions/texts.h"
#include "tools/metadata/xmp/editxmpwidget.h"
#include "tools/metadata/xmp/xmptemplate.h"
#include "widgets/filedialogs.h"

#include <QCoreApplication>

// ---- Clean ----

// In the order of the bits that scripts store.
static const struct {
    const char *text;
    // What the library calls this part. Stored settings hold the position of the row instead, so
    // moving or removing a row would change what existing scripts clean.
    int flag;
} cleanables[] = {
    { QT_TRANSLATE_NOOP("DlgConvertCleanMetaClass", "Comment"), ZOV_CLEAN_COMMENT },
    { "EXIF", ZOV_CLEAN_EXIF },
    { "XMP", ZOV_CLEAN_XMP },
    { QT_TRANSLATE_NOOP("DlgConvertCleanMetaClass", "EXIF thumbnail"), ZOV_CLEAN_THUMBNAIL },
    { "IPTC", ZOV_CLEAN_IPTC },
    { QT_TRANSLATE_NOOP("DlgConvertCleanMetaClass", "ICC profile"), ZOV_CLEAN_ICC },
};

class DlgConvertCleanMeta : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertCleanMetaClass)

public:
    DlgConvertCleanMeta()
    {
        for (const auto &cleanable : cleanables) {
            // Texts that aren't marked for translation, such as "EXIF", come back from tr as they
            // are.
            auto *box = new QCheckBox(tr(cleanable.text), this);
            addWide(box);
            boxes.append(box);
            connect(box, &QCheckBox::toggled, this, &DlgConvertPanel::settingsChanged);
        }
    }

    ProcessParams params() const override
    {
        uint flags = 0;
        // Box i sets bit i. With EXIF and IPTC checked, rows 1 and 4, the stored value is 2 + 16 =
        // 18.
        for (int i = 0; i < boxes.size(); ++i)
            flags |= boxes[i]->isChecked() ? 1u << i : 0;
        ProcessParams params;
        params["flags"] = flags;
        return params;
    }

    void setParams(const ProcessParams &params) override
    {
        const int flags = params.integer("flags");
        // The shift binds tighter than the mask, so this tests bit i alone.
        for (int i = 0; i < boxes.size(); ++i)
            boxes[i]->setChecked(flags >> i & 1);
    }

private:
    QList<QCheckBox *> boxes;
};

// Translates the stored row bits into the library's flags: 18 becomes ZOV_CLEAN_EXIF and
// ZOV_CLEAN_IPTC together. Bits beyond the table are ignored, and 0 cleans nothing.
static int cleanFlags(const ProcessParams &params)
{
    const int stored = params.integer("flags");
    int flags = 0;
    for (int i = 0; i < int(std::size(cleanables)); ++i)
        flags |= stored >> i & 1 ? cleanables[i].flag : 0;
    return flags;
}

class ProcessConvertCleanMeta : public ProcessBase {
public:
    const char *name() const override { return QT_TRANSLATE_NOOP("Convert", "Clean metadata"); }
    QWidget *createWidget() const override { return new DlgConvertCleanMeta; }
    int cleanedMetadata(const ProcessParams &params) const override { return cleanFlags(params); }

    bool apply(
        const QString &, ZOV_BITMAP *image, const ProcessParams &params, const ConvertTarget &target) const override
    {
        const int flags = cleanFlags(params);
        // The comment and the colour profile are handled on the bitmap itself, before the metadata
        // blocks get their turn.
        if (flags & ZOV_CLEAN_COMMENT) {
            free(image->comment);
            // Without this the bitmap would keep a pointer to freed memory.
            image->comment = nullptr;
        }
        if (flags & ZOV_CLEAN_ICC)
            removeColorProfile(image);
        bool isClean = true;
        // Cleans both the picture's own blocks and those of the target, where the target has some.
        // The &= doesn't stop at a failure, so the second list is cleaned even if the first
        // failed. The ICC flag is taken out because the profile has been dealt with above.
        for (ZOV_METADATA_BLOCK **blocks : { &image->metadata, target.written })
            isClean &= !blocks || cleanBlocks(blocks, flags & ~ZOV_CLEAN_ICC);
        return isClean;
    }

    QByteArray commandLine(const ProcessParams &params) const override
    {
        // Writes the library's flags and not the stored row bits, so this number can differ from
        // the one in a script.
        return "-clean " + QByteArray::number(cleanFlags(params));
    }
};

// ---- Colour profile ----

class DlgConvertICC : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertICCClass)

public:
    DlgConvertICC()
    {
        addProfile("input_profile", tr("Input profile (sRGB by default)"));
        addProfile("output_profile", tr("Output profile (sRGB by default)"));
        // The position in this list is what run hands to the library as the rendering intent, from
        // 0 for perceptual to 3 for absolute, so the order must stay.
        addCombo("rendering", tr("Rendering intent"),
            { tr("Perceptual"), tr("Relative colorimetric"), tr("Saturation"), tr("Absolute colorimetric") });
        addCheckBox("ignore_embedded", tr("Ignore embedded profile"));
        addCheckBox("black_compensation", tr("Black point compensation"));
    }

private:
    void addProfile(const QString &name, const QString &label)
    {
        addWide(new QLabel(label, this));
        auto *line = new QWidget(this);
        auto *row = new QHBoxLayout(line);
        row->setContentsMargins(0, 0, 0, 0);
        auto *edit = new QLineEdit(line);
        auto *button = new QToolButton(line);
        button->setText("...");
        row->addWidget(edit);
        row->addWidget(button);
        addWide(line);
        // Registers the edit and not the whole line, so the setting is the text of the path,
        // whether typed or chosen with the button.
        addField(name, edit);
        // With the edit as context, the connection ends when the edit is deleted.
        connect(button, &QToolButton::clicked, edit, [this, edit] {
            // The edit may also be deleted while the file dialog is open, so it is reached
            // afterwards through a guarded pointer.
            const QPointer<QLineEdit> field = edit;
            const QString start = edit->text().isEmpty() ? "/usr/share/color/icc" : edit->text();
            const QString chosen = chooseOpenFile(this,
                QCoreApplication::translate("DlgConvertICC", "Load ICC profile"), start, "*.icc *.icm *.ICC *.ICM");
            if (field && !chosen.isEmpty())
                field->setText(chosen);
        });
    }
};

class ProcessConvertICC : public LibraryAction {
public:
    const char *name() const override { return QT_TRANSLATE_NOOP("Convert", "ICC convert"); }
    QWidget *createWidget() const override { return new DlgConvertICC; }

    bool choosesProfile(const ProcessParams &params) const override
    {
        const QString profile = params.text("output_profile");
        // An empty name and "*srgb" in any case both stand for the default, so neither counts as a
        // chosen profile.
        return !profile.isEmpty() && profile.compare("*srgb", Qt::CaseInsensitive) != 0;
    }

    QByteArray commandLine(const ProcessParams &params) const override
    {
        QString text = params.flag("ignore_embedded") ? "-icc_ie " : "";
        if (params.flag("black_compensation"))
            text += "-icc_bcp ";
        text += QString("-icc_intent %1 -icc_in ").arg(params.integer("rendering"))
            + quotedArgument(params.text("input_profile")) + " -icc_out"
            + quotedArgument(params.text("output_profile"));
        return text.toLatin1();
    }

protected:
    int run(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) const override
    {
        // The encoded names are kept in variables because constData points into them, and they
        // have to live until the library call returns.
        const QByteArray input = QFile::encodeName(params.text("input_profile"));
        const QByteArray output = QFile::encodeName(params.text("output_profile"));
        return zovConvertIcc(image, input.constData(), output.constData(), params.flag("ignore_embedded"),
            params.flag("black_compensation"), params.integer("rendering"));
    }
};

// ---- IPTC ----

class ProcessConvertIptc : public ProcessBase {
public:
    const char *name() const override { return QT_TRANSLATE_NOOP("Convert", "IPTC-IIM/XMP"); }
    QWidget *createWidget() const override { return new DlgConvertIptc; }

    bool apply(const QString &sourcePath, ZOV_BITMAP *image, const ProcessParams &params,
        const ConvertTarget &target) const override
    {
        // Where the target brings blocks of its own, those are changed and the picture's stay as
        // they are.
        ZOV_METADATA_BLOCK **blocks = target.written ? target.written : &image->metadata;
        IptcFields fields;
        for (int dataset = 1; dataset < IptcDatasetCount; ++dataset) {
            const QString text = params.value(iptcParamName(dataset)).toString();
            // An empty field is not set at all, so the flags below decide what becomes of the
            // file's present text.
            if (!text.isEmpty())
                fields.setText(dataset, text);
        }
        TemplateData context(sourcePath, image);
        context.flags |= TemplateData::NoCounter;
        const int mode = params.integer("mode");
        const bool replacesAll = params.flag("replace");
        // Replacing takes the new values alone; otherwise a present text survives where the new
        // one is empty. Appending to lists can be combined with either.
        int flags = replacesAll ? IptcWriteOptions::OnlyNewValues : IptcWriteOptions::KeepWhereNewIsEmpty;
        if (params.flag("keepKeywords"))
            flags |= IptcWriteOptions::AppendToLists;
        IptcRecord record;
        // This is given the present blocks to compose the record with, so it has to come before
        // the removal below.
        composeIptcRecord(fields, context, mode, flags, &record, *blocks);
        // Else the texts that only one of the two has would stay there.
        if (replacesAll && (mode == IptcAndXmp || mode == XmpAndIptc))
            zovIptcRemove(blocks);
        return writeIptcMetadata(blocks, &record, mode, true);
    }
};

// ---- XMP ----

// "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrCity" is no name for an XML element.
static QString paramNameOf(QString key)
{
    // "xmp.Rating" becomes "xmp_Rating", and a slash becomes two underscores. The argument is a
    // copy, so the caller's key doesn't change.
    return key.replace('.', '_').replace('/', "__");
}

static QString keyOf(QString paramName)
{
    // The double underscore must go first, or it would turn into two dots. The way back is exact
    // just for keys without an underscore of their own.
    return paramName.replace("__", "/").replace('_', '.');
}

class DlgConvertXMP : public DlgConvertPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertXMP)

public:
    DlgConvertXMP()
    {
        auto *column = new QVBoxLayout(this);
        auto *button = new QPushButton(tr("Load template..."), this);
        editor = new EditXMPWidget(this);
        editor->setCompactMode();
        editor->buildFields([] { return true; }, [](const QString &, const QString &) { return QString(); });
        column->addWidget(button, 0, Qt::AlignRight);
        column->addWidget(editor, 1);
        connect(button, &QPushButton::clicked, editor, &EditXMPWidget::loadTemplate);
        connect(editor, &EditXMPWidget::hasChanged, this, &DlgConvertPanel::settingsChanged);
    }

    ProcessParams params() const override
    {
        ProcessParams params;
        const QVariantMap values = editor->values();
        for (auto value = values.begin(); value != values.end(); ++value) {
            // Values that are no text, such as numbers, are kept even if they are 0. Texts are
            // left out when empty, and so is a list whose entries are all empty.
            const bool isText = value->type() == QVariant::String || value->type() == QVariant::StringList;
            if (!isText || !value->toStringList().join(QString()).isEmpty())
                params[paramNameOf(value.key())] = *value;
        }
        return params;
    }

    void setParams(const ProcessParams &params) override
    {
        QVariantMap values;
        for (const ProcessParam &param : params.params)
            values.insert(keyOf(param.name), param.value);
        editor->setValues(values);
        emit settingsChanged();
    }

private:
    EditXMPWidget *editor;
};

class ProcessConvertXMP : public ProcessBase {
public:
    const char *name() const override { return QT_TRANSLATE_NOOP("Convert", "XMP"); }
    QWidget *createWidget() const override { return new DlgConvertXMP; }

    bool apply(const QString &sourcePath, ZOV_BITMAP *image, const ProcessParams &params,
        const ConvertTarget &target) const override
    {
        QVariantMap values;
        for (const ProcessParam &param : params.params) {
            const QString key = keyOf(param.name);
            QStringList texts = param.value.toStringList();
            // A number doesn't convert to a list of texts, so it is taken as a single text. After
            // this the list has at least one entry, which the call of first below relies on.
            if (texts.isEmpty())
                texts << param.value.toString();
            // The panel always tells a rating, and "none" must not take that of the file.
            const bool isUnrated = key == "xmp.Rating" && texts.first().toInt() == 0;
            // XMP keys have a dot between prefix and name. Anything without one is no field and is
            // passed over, except for the key for all keywords.
            if ((!key.contains('.') && key != allKeywordsKey) || isUnrated)
                continue;
            for (QString &text : texts) {
                // Texts with a brace are filled in for this picture. The placeholder for the date
                // taken is passed on unchanged to applyXmpFields.
                if (text.contains('{') && text != dateTakenPlaceholder)
                    text = textForPicture(text, sourcePath, image, target);
            }
            // A single text is handed on as a plain string, several as a list.
            values[key] = texts.size() == 1 ? QVariant(texts.first()) : QVariant(texts);
        }
        // Having nothing to write counts as success and leaves the metadata untouched.
        return values.isEmpty()
            || applyXmpFields(target.written ? target.written : &image->metadata, values, 0,
                MyThumbSettings::instance()->metadataOptions);
    }
};

void addMetadata(ActionList &list)
{
    addAction(list, ProcessBase::Metadata, new ProcessConvertCleanMeta);
    addAction(list, ProcessBase::Metadata, new ProcessConvertICC);
    addAction(list, ProcessBase::Metadata, new ProcessConvertIptc);
    addAction(list, ProcessBase::Metadata, new ProcessConvertXMP);
}
