/*
 * Loads and saves the metadata options, and builds the ten colour labels that loading starts from.
 * Both ways go through listFields() and the same lists of keys, so a key can't have one name for
 * loading and another for saving. load() first resets the record and fills in the labels in the
 * program's language, then lets the stored values replace them. updateFlags and the built-in label
 * names are in no list and so aren't stored.
 */
#include "core/metadataupdateoptions.h"

#include "core/appsettings.h"
#include "core/settingsfields.h"

#include <QCoreApplication>

static void listKeywordFields(QSettings &settings, SettingsFields::Direction direction, MetadataUpdateOptions &s)
{
    SettingsFields f(settings, direction, "Keywords");
    f.field("import", s.importKeywords);
    f.field("export", s.exportKeywords);
    f.field("updateFileChanged", s.updateFileChanged);
    f.field("exportFlags", s.exportFlags);
    f.field("applyParent", s.applyParent);
    f.field("readHierarchical", s.readHierarchical);
    f.field("writeHierarchical", s.writeHierarchical);
    f.field("characters", s.characters);
    f.readOnly("useOther", s.useOther);
    f.field("updateSidecar", s.updateSidecar);
    f.field("useFilenameXmp", s.useFilenameXmp);
    f.field("importFace", s.importFace);
    f.field("sidecarPreserved", s.sidecarPreserved);
    f.field("sidecarJPEG", s.sidecarFlags[MetadataUpdateOptions::SidecarJpeg]);
    f.field("sidecarPNG", s.sidecarFlags[MetadataUpdateOptions::SidecarPng]);
    f.field("sidecarRAW", s.sidecarFlags[MetadataUpdateOptions::SidecarRaw]);
    f.field("sidecarVideo", s.sidecarFlags[MetadataUpdateOptions::SidecarVideo]);
    f.field("sidecarOther", s.sidecarFlags[MetadataUpdateOptions::SidecarOther]);
}

static void listXmpFields(QSettings &settings, SettingsFields::Direction direction, MetadataUpdateOptions &s)
{
    SettingsFields f(settings, direction, "XMP");
    f.field("xmpRatingImport", s.xmpRatingImport);
    f.field("xmpLabelImport", s.xmpLabelImport);
    f.field("xmpRating", s.xmpRating);
    f.field("xmpLabel", s.xmpLabel);
    f.field("xmpComment", s.xmpComment);
}

static void listLabelFields(QSettings &settings, SettingsFields::Direction direction, MetadataUpdateOptions &s)
{
    SettingsFields f(settings, direction, "ColorLabel");
    // Goes by the entries that are there, so they must be filled in before loading: with an empty
    // list no label key would be read. The number in the key is the label's index, label_0 to
    // label_9.
    for (int i = 0; i < s.colorLabels.size(); ++i) {
        MetadataUpdateEntry &entry = s.colorLabels[i];
        f.field(QString("label_%1").arg(i), entry.label);
        // Label 0 means no colour and has no texts to exchange with files.
        if (i > 0) {
            f.field(QString("read_%1").arg(i), entry.readValues);
            f.field(QString("write_%1").arg(i), entry.writeValue);
        }
    }
}

static void listFields(QSettings &settings, SettingsFields::Direction direction, MetadataUpdateOptions &options)
{
    listKeywordFields(settings, direction, options);
    listXmpFields(settings, direction, options);
    listLabelFields(settings, direction, options);
    SettingsFields(settings, direction, "IPTC").field("utf8Save", options.utf8Save);
}

static QString translated(const char *text)
{
    return QCoreApplication::translate("@default", text);
}

// Other programs write the label in the language of their interface.
static QStringList defaultLabelReadValues(const char *colorWord, const char *secondWord)
{
    QStringList values{ colorWord, secondWord };
    // The first label gets "Red", "Select" and, unless the language is "en", the translations of
    // both. A word without a translation comes back unchanged and is then listed twice.
    if (AppSettings::instance()->language != "en")
        values << translated(colorWord) << translated(secondWord);
    return values;
}

static QVector<MetadataUpdateEntry> defaultColorLabels()
{
    // QT_TRANSLATE_NOOP only marks a text for the translation tools and leaves it English. The
    // table is made once, so translating waits for the loop below, which runs at each load.
    static const struct {
        const char *name, *colorWord, *secondWord;
    } labels[] = {
        { QT_TRANSLATE_NOOP("@default", "Important"), QT_TRANSLATE_NOOP("@default", "Red"),
            QT_TRANSLATE_NOOP("@default", "Select") },
        { QT_TRANSLATE_NOOP("@default", "Work"), QT_TRANSLATE_NOOP("@default", "Yellow"),
            QT_TRANSLATE_NOOP("@default", "Second") },
        { QT_TRANSLATE_NOOP("@default", "Personal"), QT_TRANSLATE_NOOP("@default", "Green"),
            QT_TRANSLATE_NOOP("@default", "Approved") },
        { QT_TRANSLATE_NOOP("@default", "To do"), QT_TRANSLATE_NOOP("@default", "Blue"),
            QT_TRANSLATE_NOOP("@default", "Review") },
        { QT_TRANSLATE_NOOP("@default", "Later"), QT_TRANSLATE_NOOP("@default", "Purple"),
            QT_TRANSLATE_NOOP("@default", "To Do") },
        { QT_TRANSLATE_NOOP("@default", "Orange"), QT_TRANSLATE_NOOP("@default", "Orange"), "6" },
        { QT_TRANSLATE_NOOP("@default", "Grey"), QT_TRANSLATE_NOOP("@default", "Grey"), "7" },
        { QT_TRANSLATE_NOOP("@default", "Black"), QT_TRANSLATE_NOOP("@default", "Black"), "8" },
        { QT_TRANSLATE_NOOP("@default", "White"), QT_TRANSLATE_NOOP("@default", "White"), "9" },
    };
    const QString uncolored = QCoreApplication::translate("@default", "Uncolored");
    QVector<MetadataUpdateEntry> entries{ { uncolored, uncolored, {}, {} } };
    for (const auto &label : labels) {
        const QString name = translated(label.name);
        // Name and label start out alike and translated, while the value to write stays English:
        // label 1 is named by the translation of "Important" but written as "Red".
        entries.append({ name, name, defaultLabelReadValues(label.colorWord, label.secondWord), label.colorWord });
    }
    return entries;
}

void MetadataUpdateOptions::load(QSettings &settings)
{
    *this = MetadataUpdateOptions();
    // Has to come before listFields(), since the reset has emptied the labels, and after the
    // language is known, since the texts stay as translated here until the next load.
    colorLabels = defaultColorLabels();
    listFields(settings, SettingsFields::Load, *this);
}

void MetadataUpdateOptions::save(QSettings &settings) const
{
    // The lists take a record they can write to, as loading needs it, so a const one is saved
    // through a copy.
    MetadataUpdateOptions copy = *this;
    listFields(settings, SettingsFields::Save, copy);
}
