// The save options of one format, or of all as tabs, above the choice of metadata to keep.
// It works on a record in memory; its host saves that.
#pragma once

#include "widgets/formbinder.h"

#include <QWidget>

#include <memory>

class DlgWriteSettingsPanel;
class SaveSettings;

namespace Ui {
class WriteSettingsWidget;
}

class WriteSettingsWidget : public QWidget {
public:
    explicit WriteSettingsWidget(QWidget *parent = nullptr);
    ~WriteSettingsWidget() override;

    // Once, right after construction; -1 stands for all formats.
    void init(int formatIndex, bool usesScrollButtons);
    void setOptions(const SaveSettings &options);
    void getOptions(SaveSettings &options) const;

    bool allFormats = false;

private:
    void showAllFormats(bool usesScrollButtons);
    void showFormat(int formatIndex);
    void bindKeepBoxes(FormBinder form, SaveSettings &options) const;

    std::unique_ptr<Ui::WriteSettingsWidget> ui;
    QList<DlgWriteSettingsPanel *> panels;
};
