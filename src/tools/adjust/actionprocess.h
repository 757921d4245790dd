// Runs a batch action on the shown picture, or on the selected part of it.
#pragma once

#include "core/processparams.h"
#include "views/edit/bitmapprocessbase.h"

#include <memory>

class ActionRegistry;
class ProcessBase;

class BitmapProcessFilter : public BitmapProcessBase {
public:
    // `owner` keeps the action alive while a worker uses it. Without an action nothing changes.
    BitmapProcessFilter(
        std::shared_ptr<const ActionRegistry> owner, const ProcessBase *action, const ProcessParams &params)
        : owner(std::move(owner))
        , action(action)
        , params(params)
    {
    }

    Bitmap &process(Bitmap &result, const Bitmap &source, const QRect &area) override;

private:
    const std::shared_ptr<const ActionRegistry> owner;
    const ProcessBase *const action;
    const ProcessParams params;
};
