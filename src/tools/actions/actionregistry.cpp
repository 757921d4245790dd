/*
 * Collects the actions of all families into one sorted list, owns them, and turns actions and
 * categories into names. An action has two names: a translated one to show and to sort by, and an
 * untranslated one by which scripts find it in any language.
 */
#include "tools/actions/actionregistry.h"

#include "tools/actions/actionfamilies.h"

ActionRegistry::ActionRegistry()
{
    for (auto add : { addCanvas, addColor, addCurves, addDepth, addEffects, addFrames, addGeometry, addLevels, addLooks,
             addMask, addMetadata, addQrCode, addResize, addRotate, addSimpleActions, addText, addTone, addWatermark })
        add(processList);
    // Sorted once, by the titles as they read now; a later change of language does not reorder the
    // list.
    std::stable_sort(processList.begin(), processList.end(), actionNameLess);
}

ActionRegistry::~ActionRegistry()
{
    qDeleteAll(processList);
}

ProcessBase *ActionRegistry::findByScriptName(const QString &name) const
{
    for (ProcessBase *process : processList) {
        if (scriptName(process) == name)
            return process;
    }
    return nullptr;
}

bool actionNameLess(const ProcessBase *first, const ProcessBase *second)
{
    return actionTitle(first).toLower() < actionTitle(second).toLower();
}

QString actionTitle(const ProcessBase *process)
{
    return convertText(process->name());
}

QString categoryTitle(int category)
{
    // The category is the index, so the order must be that of the enum in ProcessBase. A title
    // left out would compile and leave a null pointer at the end.
    static const char *const titles[ProcessBase::CategoryCount] = {
        QT_TRANSLATE_NOOP("Convert", "Add"),
        QT_TRANSLATE_NOOP("Convert", "Adjust"),
        QT_TRANSLATE_NOOP("Convert", "Blur"),
        QT_TRANSLATE_NOOP("Convert", "Channel"),
        QT_TRANSLATE_NOOP("Convert", "Enhance"),
        QT_TRANSLATE_NOOP("Convert", "Frame"),
        QT_TRANSLATE_NOOP("Convert", "Metadata"),
        QT_TRANSLATE_NOOP("Convert", "Noise"),
        QT_TRANSLATE_NOOP("Convert", "Pixelate"),
        QT_TRANSLATE_NOOP("Convert", "Stylize"),
        QT_TRANSLATE_NOOP("Convert", "Transform"),
        QT_TRANSLATE_NOOP("Convert", "Video"),
    };
    return convertText(titles[category]);
}

QString scriptName(const ProcessBase *process)
{
    return QString(process->name()).replace('/', '_').replace(' ', '_');
}
