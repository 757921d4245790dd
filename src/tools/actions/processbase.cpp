#include "tools/actions/processbase.h"

#include "tools/actions/dlgconvertpanel.h"

ProcessParams ProcessBase::params(QWidget *panel) const
{
    const auto *options = qobject_cast<DlgConvertPanel *>(panel);
    return options ? options->params() : ProcessParams();
}

void ProcessBase::setParams(QWidget *panel, const ProcessParams &params) const
{
    if (auto *options = qobject_cast<DlgConvertPanel *>(panel))
        options->setParams(params);
}

bool ProcessBase::applyInRect(const QString &sourcePath, ZOV_BITMAP *image, const QRect &rect,
    const ProcessParams &params, const ConvertTarget &target) const
{
    ProcessParams withRect = params;
    if (!rect.isEmpty())
        withRect["process_rect"] = rect;
    return apply(sourcePath, image, withRect, target);
}
