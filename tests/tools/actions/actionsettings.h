// Settings of batch actions as a script holds them: all values are text.
#pragma once

#include "tools/actions/processbase.h"

#include <QStringList>
#include <QWidget>

#include <memory>

namespace testing {

// "width=60 height=0"
inline ProcessParams paramsFromText(const QString &text)
{
    ProcessParams params;
    for (const QString &setting : text.split(' ', Qt::SkipEmptyParts))
        params[setting.section('=', 0, 0)] = setting.section('=', 1);
    return params;
}

inline ProcessParams asTexts(ProcessParams params)
{
    for (ProcessParam &param : params.params)
        param.value = param.value.toString();
    return params;
}

// The defaults of the action's panel, but for those settings.
inline ProcessParams settingsOf(const ProcessBase *process, const QString &settings)
{
    const std::unique_ptr<QWidget> panel(process->createWidget());
    process->setupWidget(panel.get());
    ProcessParams params = process->params(panel.get());
    for (const ProcessParam &param : paramsFromText(settings).params)
        params[param.name] = param.value;
    return asTexts(params);
}

} // namespace testing
