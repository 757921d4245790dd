/*
 * Loads and saves the browser's settings. Each stored field is named in a list function that
 * serves both directions, except for a few keys handled by hand. The view's keys and the browser's
 * own share the group "Browser", so a key of one list must not turn up in the other. load() starts
 * from defaults, reads its own fields, lets the nested records read theirs and then adjusts what
 * depends on them. ratingNames() and labelName() choose between the user's texts and the built-in
 * ones.
 */
#include "core/mythumbsettings.h"

#include "core/settingsfields.h"

#include <QCoreApplication>

static void listViewFields(QSettings &settings, SettingsFields::Direction direction, FileViewSettings &s)
{
    SettingsFields f(settings, direction);
    f.field("viewAs", s.viewAs);
    f.field("sort", s.sort);
    f.field("sortOtherwise", s.sortOtherwise);
    f.field("sortOrder", s.sortOrder);
    f.field("sortNameMethod", s.sortNameMethod);
    f.field("mixFileFolder", s.mixFileFolder);
    f.field("folderAlphabeticalSorting", s.folderAlphabeticalSorting);
    f.readOnly("allowCustomOrder", s.allowCustomOrder);
    f.readOnly("useFileDateWhenNoExif", s.useFileDateWhenNoExif);
    f.field("recognizeByExt", s.recognizeByExt);
    f.field("showHiddenFiles", s.showHiddenFiles);
    f.field("showCompanionFiles", s.showCompanionFiles);
    f.field("filter", s.filter);
    f.field("customFilter", s.customFilter);
    f.field("thumbnailFilter", s.thumbnailFilter);
    f.field("custom1Ext", s.custom1Ext);
    f.field("custom2Ext", s.custom2Ext);
    f.field("sizeInBytes", s.sizeInBytes);
    f.field("useTooltips", s.useTooltips);
    f.field("tooltips", s.tooltips);
    f.field("titleBarTemplate", s.titleBarTemplate);
    f.readOnly("bypassFilter", s.bypassFilter);
    f.field("layout", s.layout);
    f.field("onTheFly", s.onTheFly);
}

static void listBrowserFields(QSettings &settings, SettingsFields::Direction direction, MyThumbSettings &s)
{
    SettingsFields f(settings, direction, "Browser");
    f.field("useThumbSize", s.useThumbSize);
    f.field("customThumbSize", s.customThumbSize);
    f.field("thumbSize", s.thumbSize);
    f.field("thumbsPerColumn", s.thumbsPerColumn);
    f.field("use4Thumb", s.use4Thumb);
    f.field("use4VideoThumb", s.use4VideoThumb);
    // Keys count from 1, the array from 0: folderColor1 is folderColor[0].
    for (size_t i = 0; i < std::size(s.folderColor); ++i)
        f.color(QString("folderColor%1").arg(i + 1), s.folderColor[i]);
    f.field("prevBackColor", s.prevBackColor);
    f.field("useRating", s.useRating);
    f.field("scrollPerThumb", s.scrollPerThumb);
    f.field("keyDelayedPrev", s.keyDelayedPrev);
    f.field("selectOnEnterFolder", s.selectOnEnterFolder);
    f.field("newFilesAtBottom", s.newFilesAtBottom);
    f.field("scanHeaders", s.scanHeaders);
    f.field("rotationKeepDate", s.rotationKeepDate);
    f.field("rotationChangeExif", s.rotationChangeExif);
    f.field("rotationUseLossless", s.rotationUseLossless);
    f.field("tagReset", s.tagReset);
    // The number in the key is the OpenKind, so a kind inserted in the middle would give stored
    // actions to the wrong kinds.
    for (int kind = 0; kind < MyThumbSettings::OpenKindCount; ++kind)
        f.field(QString("openAction_%1").arg(kind), s.openAction[kind]);
    f.field("audioVolume", s.audioVolume);
    f.field("templateXMP", s.templateXMP);
    f.field("histogramMode", s.histogramMode);
    f.field("toolBar", s.toolBar);
    f.field("statusBar", s.statusBar);
    f.field("smallToolBar", s.smallToolBar);
    f.field("showPaneTitle", s.showPaneTitle);
    f.field("stripTookPreview", s.stripTookPreview);
    f.field("vTabs", s.vTabs);
    f.readOnly("noDrag", s.noDrag);
    f.field("toolbarFlags", s.toolbarFlags);
    f.readOnly("toolBar2Lines", s.toolBar2Lines);
    f.field("littleBarVersion", s.littleBarVersion);
    f.field("statusBarFlags", s.statusBarFlags);
    f.field("statusBarDate", s.statusBarDate);
    f.readOnly("statusBarMargin", s.statusBarMargin);
    f.field("favShowFiles", s.favShowFiles);
    f.readOnly("favSetFocus", s.favSetFocus);
    f.field("searchFlags", s.searchFlags);
    f.field("catMatchAll", s.catMatchAll);
    f.field("catMode", s.catMode);
    f.readOnly("catFirst", s.catFirst);
    f.field("ratingLabel", s.ratingLabel);
    f.readOnly("colorLabel", s.colorLabel);
}

static void listEncodingFields(QSettings &settings, SettingsFields::Direction direction, MyThumbSettings &s)
{
    // No group here, as the keys bring their own; "IPTC" also holds utf8Save of the metadata
    // options.
    SettingsFields f(settings, direction);
    f.field("IPTC/defaultCodec", s.defaultCodec);
    f.field("Metadata/commentCodec", s.commentCodec);
    f.field("Metadata/useUtf8ForDescription", s.useUtf8ForDescription);
    f.readOnly("Metadata/forceUtf8ForDescription", s.forceUtf8ForDescription);
    f.field("Metadata/exifCodec", s.exifCodec);
}

// Tells that the list of excluded files is the user's own.
static const QString excludedListKey = "excludedListIsChosen";

void MyThumbSettings::loadBrowserView(FileViewSettings &view, QSettings &settings)
{
    view = FileViewSettings();
    // Must be taken before the load, which may overwrite the default list that the test below
    // needs.
    const QStringList usual = view.custom1Ext;
    listViewFields(settings, SettingsFields::Load, view);
    // Older settings hold the list of their time, which hid drawings. Later it can only be a choice.
    if (!settings.contains(excludedListKey) && view.custom1Ext == usual + QStringList{ "svg", "svgz" })
        view.custom1Ext = usual;
    // Old settings say "by name, in normal order" this way.
    if (view.sortOrder == -5) {
        // Overrides what the two keys said, so it has to follow the load.
        view.sort = 0;
        view.sortNameMethod = 1;
    }
}

void MyThumbSettings::saveBrowserView(const FileViewSettings &view, QSettings &settings)
{
    FileViewSettings copy = view;
    listViewFields(settings, SettingsFields::Save, copy);
    // After one save, a list that ends in "svg" and "svgz" counts as chosen, and loadBrowserView()
    // no longer shortens it.
    settings.setValue(excludedListKey, true);
}

// The temporary that resets the record may go without harm to instance(), because ~MySingleton()
// clears the pointer only for the object it points to.
void MyThumbSettings::load(QSettings &settings)
{
    *this = MyThumbSettings();
    settings.beginGroup("Browser");
    loadBrowserView(view, settings);
    // Without quotes, as when edited by hand, a text with commas is read as a list.
    const QString status = settings.value("categoryStatus").toStringList().join(',');
    // "1,0,1" gives true, false, true. Empty parts are skipped, or an empty text would yield one
    // collapsed row.
    for (const QString &flag : status.split(',', Qt::SkipEmptyParts))
        categoryStatus.append(flag.toInt() != 0);
    // The group must be closed by now, since listBrowserFields() names "Browser" itself and
    // QSettings nests groups.
    settings.endGroup();
    listBrowserFields(settings, SettingsFields::Load, *this);

    appearance.load(settings);
    catalog.load(&settings);
    metadataOptions.load(settings);
    listEncodingFields(settings, SettingsFields::Load, *this);

    // Wins over label_0 and needs the labels that metadataOptions.load() has just made. For an
    // empty list value(0) is an empty text, so first() isn't reached.
    if (!colorLabel.value(0).isEmpty())
        metadataOptions.colorLabels[0].label = colorLabel.first();
    // In the order of the ratings, 0 to 5. Not stored but translated at each load, so a record
    // that was never loaded has none.
    defaultRatingNames = QStringList{ QCoreApplication::translate("@default", "Unrated"),
        QCoreApplication::translate("@default", "Poor"), QCoreApplication::translate("@default", "Fair"),
        QCoreApplication::translate("@default", "Average"), QCoreApplication::translate("@default", "Good"),
        QCoreApplication::translate("@default", "Excellent") };
}

void MyThumbSettings::save(QSettings &settings) const
{
    QStringList status;
    for (bool expanded : categoryStatus)
        status.append(expanded ? "1" : "0");
    // saveBrowserView() writes into the current group, so "Browser" has to be open around it.
    settings.beginGroup("Browser");
    saveBrowserView(view, settings);
    settings.setValue("categoryStatus", status.join(','));
    settings.endGroup();

    MyThumbSettings copy = *this;
    listBrowserFields(settings, SettingsFields::Save, copy);
    appearance.save(settings);
    catalog.save(&settings);
    metadataOptions.save(settings);
    listEncodingFields(settings, SettingsFields::Save, copy);
}

QStringList MyThumbSettings::ratingNames() const
{
    // The user's list is taken whole or not at all: with four names, ratings 4 and 5 have none, so
    // a caller must check the length.
    return ratingLabel.isEmpty() ? defaultRatingNames : ratingLabel;
}

QString MyThumbSettings::labelName(int label) const
{
    // value() gives an empty entry for a number out of range, so of ten labels number 12 yields an
    // empty name. A label whose text the user has cleared falls back to the built-in name.
    const MetadataUpdateEntry entry = metadataOptions.colorLabels.value(label);
    return entry.label.isEmpty() ? entry.name : entry.label;
}
