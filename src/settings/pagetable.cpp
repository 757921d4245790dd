#include "settings/pagetable.h"

#include "settings/catalog/dlgsettingscache.h"
#include "settings/dlgsettings.h"
#include "settings/interface/dlgsettingsinterface.h"
#include "settings/pages/dlgsettingsbrowser.h"
#include "settings/pages/dlgsettingsfilelist.h"
#include "settings/pages/dlgsettingsformat.h"
#include "settings/pages/dlgsettingsgeneral.h"
#include "settings/pages/dlgsettingsintegration.h"
#include "settings/pages/dlgsettingskeywords.h"
#include "settings/pages/dlgsettingsthumbnail.h"
#include "settings/pages/dlgsettingsview.h"

template <class Page>
static DlgSettingsPanel *create()
{
    return new Page;
}

const QVector<SettingsPageInfo> &settingsPages()
{
    static const QVector<SettingsPageInfo> pages{
        { create<DlgSettingsGeneral>, "DlgSettingsGeneralClass",
            { "General", "Startup", "File operations", "Color management", "Auto correct" },
            { DlgSettings::AutoCorrectRequest } },
        { create<DlgSettingsFormat>, "DlgSettingsFormat", { "Formats", "Read", "Write" }, {} },
        { create<DlgSettingsInterface>, "DlgSettingsInterfaceClass",
            { "Interface", "TitleBar", "Tabs", "ToolBar", "StatusBar", "Context menu", "Shortcuts", "Keyboard", "Mouse",
                "Switching modes" },
            { DlgSettings::ViewerToolBarRequest, DlgSettings::BrowserToolBarRequest, DlgSettings::TabsRequest } },
        { create<DlgSettingsBrowser>, "DlgSettingsBrowserClass", { "Browser", "Tooltip", "ToolBar", "Tag", "Misc." },
            { DlgSettings::BrowserRequest } },
        { create<DlgSettingsFilelist>, "DlgSettingsFilelistClass", { "File list", "Companion files", "Custom filter" },
            {} },
        { create<DlgSettingsThumbnail>, "DlgSettingsThumbnailClass",
            { "Thumbnail", "Appearance", "Overlay icons", "Labels", "Label colors" }, {} },
        { create<DlgSettingsKeywords>, "DlgSettingsKeywordsClass",
            { "Metadata", "Sidecar", "Encoding", "Color labels" }, {} },
        { create<DlgSettingsView>, "DlgSettingsViewClass", { "View", "Filter", "Misc.", "Info", "Fullscreen" },
            { DlgSettings::ViewerRequest } },
        { create<DlgSettingsCache>, "DlgSettingsCacheClass", { "Catalog", "Excluded/Included", "Tools" },
            { DlgSettings::CatalogRequest } },
        { create<DlgSettingsIntegration>, "DlgSettingsIntegrationClass", { "Integration", "Paths" }, {} },
    };
    return pages;
}
