// The "Formats" page: the formats offered for saving, and the load and save options of all formats.
#pragma once

#include "settings/dlgsettingspanel.h"

#include <memory>

namespace Ui {
class DlgSettingsFormat;
}

class DlgSettingsFormat : public DlgSettingsPanel {
    Q_OBJECT

public:
    explicit DlgSettingsFormat(QWidget *parent = nullptr);
    ~DlgSettingsFormat() override;

    QString title() const override;
    void load() override;
    void store() override;

    // The page alone, with a Close button; it is stored however the dialog is left.
    static void execInDialog(QWidget *parent);

private:
    void checkFormats(const std::function<bool(const QString &shortName)> &wanted);

    std::unique_ptr<Ui::DlgSettingsFormat> ui;
};
