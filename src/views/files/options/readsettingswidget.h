// The load options of all formats, as tabs. It works on a record in memory; its host saves that.
#pragma once

#include <QWidget>

class DlgReadSettingsPanel;
class LoadOptions;
class QCheckBox;

class ReadSettingsWidget : public QWidget {
public:
    using QWidget::QWidget;

    // Once, right after construction.
    void init(bool usesScrollButtons);
    void setOptions(const LoadOptions &options);
    void getOptions(LoadOptions &options) const;

private:
    QList<DlgReadSettingsPanel *> panels;
    QCheckBox *cbIgnoreErrors = nullptr;
};
