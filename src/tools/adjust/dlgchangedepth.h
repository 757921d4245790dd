// Changes how the colours of the shown picture are stored. GUI thread.
#pragma once

#include "tools/adjust/editdialog.h"

class ActionRegistry;
class DlgConvertColors;
class QCheckBox;

class DlgChangeDepth : public EditDialog {
    Q_OBJECT

public:
    explicit DlgChangeDepth(QWidget *parent);

    bool exec(BitmapViewProcess &edited) override;

protected:
    void showPreview() override;
    bool changesLooks() const override { return false; }

private:
    std::unique_ptr<BitmapProcessBase> createProcess() const;

    const std::shared_ptr<const ActionRegistry> registry;
    QCheckBox *cbApply;
    DlgConvertColors *options;
};
