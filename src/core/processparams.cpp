/*
 * Looks parameters up by a linear search, so the first of several with the same name counts.
 * Reading a missing one yields "extra", while operator[] appends it. The typed readers go through
 * required(), which also reports the gap, and leave the conversion to QVariant or toColor.
 */
#include "core/processparams.h"

#include <climits>
#include <cmath>
#include <cstdio>

static const ProcessParam *find(const ProcessParams &params, const QString &name)
{
    for (const ProcessParam &param : params.params) {
        if (param.name == name)
            return &param;
    }
    return nullptr;
}

QVariant &ProcessParams::operator[](const QString &name)
{
    for (ProcessParam &param : params) {
        if (param.name == name)
            return param.value;
    }
    // Appending may move the list's items, so a reference returned earlier must not be used after
    // this.
    params.append({ name, QVariant() });
    return params.last().value;
}

QVariant ProcessParams::value(const QString &name) const
{
    const ProcessParam *param = find(*this, name);
    return param ? param->value : extra;
}

QVariant ProcessParams::required(const QString &name) const
{
    const ProcessParam *param = find(*this, name);
    if (!param)
        std::fputs("#### PARAMS: ERROR!!!!!\n", stdout);
    return param ? param->value : extra;
}

int ProcessParams::integer(const QString &name) const
{
    const QVariant value = required(name);
    bool isInteger = false;
    const int integer = value.toInt(&isInteger);
    // Text such as "2.6" fails as an integer and is rounded to 3; text that is no number gives 0.
    // The bounds come before the cast because a double outside the range of int has no defined
    // result.
    return isInteger ? integer : int(qBound(double(INT_MIN), std::round(value.toDouble()), double(INT_MAX)));
}

bool ProcessParams::contains(const QString &name) const
{
    return find(*this, name);
}

// True tells only that the parameter exists: one that holds no colour makes the output invalid.
bool ProcessParams::lookupColor(QColor *color, const QString &name) const
{
    const ProcessParam *param = find(*this, name);
    if (param)
        *color = toColor(param->value);
    return param;
}

void ProcessParams::rgbaValue(uchar *rgba, const QString &name) const
{
    const QColor color = toColor(required(name)).toRgb();
    rgba[0] = uchar(color.red());
    rgba[1] = uchar(color.green());
    rgba[2] = uchar(color.blue());
    rgba[3] = uchar(color.alpha());
}

QColor toColor(const QVariant &value)
{
    return value.canConvert<QColor>() ? value.value<QColor>() : QColor();
}
