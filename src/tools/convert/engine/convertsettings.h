// All that one batch run needs to know, copied from the window or from a script when the run starts.
// Plain values for any thread.
#pragma once

#include "core/filenames.h"
#include "image/loadoptions.h"
#include "tools/actions/processbase.h"

#include <QStringList>

#include <memory>
#include <numeric>

struct ConvertSettings {
    enum Overwrite { Replace = 0, Ask = 1, Skip = 2, Rename = 3 };

    QStringList inputs;
    // loadOptions.saveSettings holds the options of the output formats.
    LoadOptions loadOptions;
    QList<ProcessEntry> actions;
    // Whoever owns the actions' processes: a run may outlive its window.
    std::shared_ptr<const void> registry;

    int format = -1;  // of the results; -1: that of each input
    QString folder;   // empty: each input's own; without a "/": a folder in that
    QString filename; // a template; empty: each input's own name
    NameCase nameCase = NameCase::Unchanged;
    int startIndex = 1; // the first value of "#" in the template
    int overwrite = Replace;

    bool orgDate = false;
    bool keepMeta = false;
    bool keepICC = false;
    bool delOrg = false;
    bool originalsGoLater = false; // when the results have been delivered
    bool useRecycleBin = true;
    bool multipage = false;
    bool allPages = false;
    bool checkFilesize = false; // keep the input in place of a larger result
    bool keepFolder = false;
    bool keepParentFolder = false;
    bool keepExtension = false;

    // ZOV_CLEAN_...: the metadata that are to go. The profile belongs to the colours.
    int cleanedMetadata() const
    {
        return std::accumulate(actions.begin(), actions.end(), keepMeta ? 0 : ~ZOV_CLEAN_ICC,
            [](int kinds, const ProcessEntry &step) { return kinds | step.process->cleanedMetadata(step.params); });
    }
};
