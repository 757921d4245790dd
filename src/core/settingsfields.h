// Lets one list of keys and fields serve both the loading and the saving of a settings record:
//
//     static void listFields(SettingsFields &fields, Record &record) { fields.field("key", record.key); }
//
// A missing key leaves its field alone, so a record is loaded by starting from a fresh one.
#pragma once

#include "core/colorsetting.h"
#include "core/themevalue.h"

#include <QFont>
#include <QSettings>

class SettingsFields {
public:
    enum Direction { Load, Save, List };

    // An empty group stands for the current one.
    SettingsFields(QSettings &settings, Direction direction, const QString &group = QString())
        : settings(&settings)
        , direction(direction)
        , theme(settings.value("Start/style").toInt())
    {
        settings.beginGroup(group);
    }
    // To compare records: lists the values instead of storing them.
    explicit SettingsFields(QVariantMap *values)
        : values(values)
        , direction(List)
    {
    }
    ~SettingsFields()
    {
        if (settings)
            settings->endGroup();
    }
    Q_DISABLE_COPY(SettingsFields)

    template <class T>
    void field(const QString &key, T &value)
    {
        if (direction == List)
            values->insert(key, value);
        else if (direction == Save)
            settings->setValue(key, value);
        else if (settings->contains(key) && isUsable<T>(settings->value(key)))
            value = settings->value(key).template value<T>();
    }

    // Without one of the user's own, texts are written in the desktop's font, and grow with it.
    void field(const QString &key, QFont &font)
    {
        const bool isChosen = font.resolve() != 0;
        if (direction == List)
            values->insert(key, font);
        else if (direction == Save)
            settings->setValue(key, isChosen ? font.toString() : QString());
        else if (const QVariant stored = settings->value(key); !stored.toString().isEmpty())
            font = stored.value<QFont>();
    }

    template <class T>
    void field(const QString &key, ThemeValue<T> &themed)
    {
        const T usual = themed.usualIn(theme);
        T value = direction == Load ? usual : T(themed);
        if constexpr (std::is_same_v<T, QColor>)
            color(key, value);
        else
            field(key, value);
        // Earlier versions stored the theme's values, too, and didn't tell them from the user's.
        bool isChosen = direction == Load ? value != usual : themed.isChosen();
        field(key + "IsChosen", isChosen);
        if (direction == Load)
            themed.restore(value, isChosen);
    }

    // A key that is set by hand and never written back.
    template <class T>
    void readOnly(const QString &key, T &value)
    {
        if (direction == Load)
            field(key, value);
    }

    void color(const QString &key, QColor &value, bool withAlpha = false)
    {
        if (direction == List)
            values->insert(key, value);
        else if (direction == Save)
            saveColorSetting(*settings, key, value, withAlpha);
        else
            value = readColorSetting(*settings, key, value, withAlpha);
    }

private:
    // A damaged number would read as 0, which many settings cannot be.
    template <class T>
    static bool isUsable(QVariant stored)
    {
        constexpr bool isMeasure = std::is_arithmetic_v<T> || std::is_same_v<T, QSize>;
        return !isMeasure || stored.convert(qMetaTypeId<T>());
    }

    QSettings *settings = nullptr;
    QVariantMap *values = nullptr;
    Direction direction;
    int theme = Theme::Default; // of the whole file
};
