// The "File list" page: what the list shows, companion files and the custom filter.
#pragma once

#include "settings/dlgsettingspanel.h"
#include "widgets/formbinder.h"

#include <memory>

namespace Ui {
class DlgSettingsFilelistClass;
}

class DlgSettingsFilelist : public DlgSettingsPanel {
    Q_OBJECT

public:
    explicit DlgSettingsFilelist(QWidget *parent = nullptr);
    ~DlgSettingsFilelist() override;

    void load() override;
    void store() override;

private:
    void bind(FormBinder form);
    void fillCompanionTable();
    QList<QPair<QString, QString>> companionRules() const;
    void onCompanionCellChanged(int row);
    void onCompanionMenu(const QPoint &point);

    std::unique_ptr<Ui::DlgSettingsFilelistClass> ui;
};
