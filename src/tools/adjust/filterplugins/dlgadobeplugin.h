// Lists the filter modules that are found, by category, and runs them on the shown picture. Each start begins with the
// picture as it was when the dialog opened. GUI thread.
#pragma once

#include "tools/adjust/editdialog.h"
#include "tools/adjust/filterplugins/filterpluginlist.h"

namespace Ui {
class DlgAdobePlugin;
}

class DlgAdobePlugin : public EditDialog {
    Q_OBJECT

public:
    explicit DlgAdobePlugin(QWidget *parent);
    ~DlgAdobePlugin() override;

    bool exec(BitmapViewProcess &edit) override;

private:
    void fillPluginTree(const QString &openCategory);
    const FilterPluginEntry *selectedFilter() const;
    void onStart();
    void onAbout();
    void onConfigure();

    std::unique_ptr<Ui::DlgAdobePlugin> ui;
    QVector<FilterPluginEntry> filters;
    bool applied = false;
};
