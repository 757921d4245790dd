/*
 * Turns the words after the command's name into plain words and typed options, where each option
 * takes the word after it as its value and the first bad one ends the parsing.
 */
#include "tests/drivers/zt/arguments.h"

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>

// The whole text must be a number: "12px", an empty text, NaN and infinity fail, while "0x40"
// gives 64.
bool parseNumber(const char *text, double *number)
{
    char *end;
    *number = std::strtod(text, &end);
    return end != text && !*end && std::abs(*number) <= 0xFFFFFFFF;
}

template <typename Integer>
static bool parseInteger(const char *text, Integer *integer)
{
    double number;
    // A failed parse leaves the integer as it was. Otherwise the fraction is cut off, so 2.9 gives
    // 2.
    if (!parseNumber(text, &number))
        return false;
    *integer = Integer(long(number));
    return true;
}

static bool parseOption(const std::string &name, const char *value, Arguments *arguments)
{
    if (name == "--image")
        return parseInteger(value, &arguments->image);
    if (name == "--flags")
        return parseInteger(value, &arguments->flags);
    if (name == "--repeat")
        return parseInteger(value, &arguments->repeat);
    if (name == "--fit")
        return std::sscanf(value, "%dx%d", &arguments->fitWidth, &arguments->fitHeight) == 2;
    if (name == "--format")
        return (arguments->format = value) != nullptr;
    const char *equals = std::strchr(value, '=');
    if (name == "--set" && equals)
        return parseInteger(equals + 1, &arguments->fields.emplace_back(std::string(value, equals), 0).second);
    return false;
}

bool Arguments::parse(int count, char **texts)
{
    for (int i = 0; i < count; ++i) {
        const char *text = texts[i];
        // Only two dashes mark an option, so a negative number such as -5 stays a word.
        if (std::strncmp(text, "--", 2) != 0) {
            words.push_back(text);
        } else if (++i == count || !parseOption(text, texts[i], this)) {
            std::fprintf(stderr, "zt: unknown option or bad value: %s\n", text);
            return false;
        }
    }
    return true;
}
