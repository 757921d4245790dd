#include "views/files/options/readsettingswidget.h"

#include "image/loadoptions.h"
#include "views/files/options/panels/readpanels.h"
#include "widgets/forms.h"

#include <QTabWidget>

void ReadSettingsWidget::init(bool usesScrollButtons)
{
    auto tabs = new QTabWidget;
    tabs->setUsesScrollButtons(usesScrollButtons);
    panels = createReadPanels();
    for (DlgReadSettingsPanel *panel : qAsConst(panels))
        tabs->addTab(panel, panel->windowTitle());
    cbIgnoreErrors = new QCheckBox(QCoreApplication::translate("ReadSettingsWidget", "Ignore read errors"));
    cbIgnoreErrors->setObjectName("cbIgnoreErrors");

    auto column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->addWidget(tabs);
    column->addWidget(cbIgnoreErrors);
    alignFields(this);
}

void ReadSettingsWidget::setOptions(const LoadOptions &options)
{
    for (DlgReadSettingsPanel *panel : qAsConst(panels))
        panel->setOptions(options);
    cbIgnoreErrors->setChecked(options.noReadError);
}

void ReadSettingsWidget::getOptions(LoadOptions &options) const
{
    for (DlgReadSettingsPanel *panel : panels)
        panel->getOptions(options);
    options.noReadError = cbIgnoreErrors->isChecked();
}
