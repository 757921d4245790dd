// A setting that goes with the theme until the user chooses another value. It is read and assigned like its value:
//
//     ThemeValue<QColor> backColor{ { 241, 241, 241 }, { 55, 55, 55 }, { 0, 0, 0 } };
//     canvas->setColor(settings.backColor);
//
// The GUI thread tells what the interface looks like; any thread may read.
#pragma once

#include <atomic>

namespace Theme {
// The setting "Start/style".
enum Id { Black = -3, Dark = -2, Light = -1, Default = 0, Custom = 1 };

// Light, Dark or Black, which the two others take from the desktop and from the style sheet.
inline std::atomic<Id> shade{ Light };
} // namespace Theme

template <class T>
class ThemeValue {
public:
    ThemeValue(const T &light, const T &dark, const T &black)
        : light(light)
        , dark(dark)
        , black(black)
    {
    }

    operator T() const { return chosen ? own : usualIn(Theme::shade); }
    T usualIn(int theme) const { return theme == Theme::Dark ? dark : theme == Theme::Black ? black : light; }

    // Forms store all their fields. What was shown anyway is no choice.
    ThemeValue &operator=(const T &value)
    {
        if (value != T(*this))
            restore(value, true);
        return *this;
    }
    void followTheme() { chosen = false; }

    bool isChosen() const { return chosen; }
    void restore(const T &value, bool isChosen)
    {
        own = value;
        chosen = isChosen;
    }

private:
    T light, dark, black, own{};
    bool chosen = false;
};
