/*
 * Stores the options of a show in QSettings and gets them back. One list of keys in listFields
 * serves both directions, and the mode of SettingsFields decides which way the values go. The
 * effects are a list and are handled beside it, under "effect".
 */
#include "tools/slideshow/slideshowoptions.h"

#include "core/settingsfields.h"

// These keys differ from those in slideshow files, so an option that is to be kept in both places
// needs an entry in both lists.
static void listFields(SettingsFields &fields, SlideshowOptions &options)
{
    fields.field("random", options.randomOrder);
    fields.field("loop", options.loop);
    fields.field("stretch", options.stretch);
    fields.field("titleBar", options.titleBar);
    fields.field("onTop", options.onTop);
    fields.field("transition", options.useEffects);
    fields.field("backColor", options.backgroundColor);
    fields.field("timer", options.timer);
    fields.field("width", options.winWidth);
    fields.field("height", options.winHeight);
    fields.field("useTimer", options.useTimer);
    fields.field("useFullscreen", options.fullScreen);
    fields.field("textBackColor", options.textBackColor);
    fields.field("useTextBackColor", options.useTextBackColor);
    fields.field("textColor", options.textColor);
    fields.field("font", options.font);
    fields.field("useInfo", options.showInfo);
    fields.field("position", options.textPosition);
    fields.field("info", options.info);
    fields.field("cursorAutoHide", options.cursorAutoHide);
    fields.field("opacity", options.opacity);
    fields.field("duration", options.effectDuration);
}

void readSlideshowSettings(QSettings &settings, SlideshowOptions &options)
{
    SettingsFields fields(settings, SettingsFields::Load);
    listFields(fields, options);
    // Without the key the present effects stay, rather than giving way to an empty list.
    if (!settings.contains("effect"))
        return;
    options.effects.clear();
    for (const QString &effect : settings.value("effect").toStringList())
        options.effects += effect.toInt();
}

void writeSlideshowSettings(QSettings &settings, const SlideshowOptions &options)
{
    SettingsFields fields(settings, SettingsFields::Save);
    // listFields wants options it can change, because loading does so; saving therefore works on a
    // copy.
    SlideshowOptions copy = options;
    listFields(fields, copy);
    QVariantList effects;
    for (const int effect : options.effects)
        effects += effect;
    settings.setValue("effect", effects);
}
