// The page of the batch window that tells where the results go, how they are called, and what is kept of
// the originals. Settings, scripts and runs all take it from here. GUI thread.
#pragma once

#include "image/savesettings.h"
#include "tools/convert/engine/convertsettings.h"
#include "tools/convert/scripts/scriptxml.h"
#include "tools/convert/window/convertstatus.h"

#include <QWidget>

#include <memory>

class SettingsHelper;

namespace Ui {
class ConvertOutput;
}

class ConvertOutput : public QWidget {
    Q_OBJECT

public:
    explicit ConvertOutput(QWidget *parent = nullptr);
    ~ConvertOutput() override;

    void restoreSettings(SettingsHelper &helper);
    void saveSettings(SettingsHelper &helper) const;
    void clearFilename();

    ScriptOutput scriptOutput() const;
    // The options of all formats, which outlive the window although no control shows them.
    QList<ScriptEntry> formatEntries() const { return outputSaveSettings.toParams(); }
    // What is absent stays as it is.
    // Answers the name of a format that isn't known here; the one chosen before stays.
    QString setOutputParams(const ScriptOutput &script);

    // Without the files and the steps.
    ConvertSettings settings() const;
    ConvertRunOptions runOptions() const;
    bool clearsInput() const;
    bool closesWindow() const;
    // For an output that may cost the user something. False when a run is not to start.
    bool askBeforeRun(const ConvertSettings &settings);

private:
    struct Option;

    QVector<Option> options() const;
    void addPairs(SettingsHelper &helper) const;
    void setDestination(const ProcessParam &param);
    void fillFtpProfiles();
    void onZIPFile();
    bool askAboutOriginals(const ConvertSettings &settings);

    std::unique_ptr<Ui::ConvertOutput> ui;
    SaveSettings outputSaveSettings; // edited by the format's button
};
