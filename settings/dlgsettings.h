// The preferences dialog. GUI thread.
#pragma once

#include <QDialog>

class MyThumbSettings;
class ViewSettings;

class DlgSettings : public QDialog {
    Q_OBJECT

public:
    explicit DlgSettings(QWidget *parent);

    // The request picks the first page. True when the user accepted.
    bool execAndApply(int request);

signals:
    void settingsChanged(const MyThumbSettings &settings);
    void settingsChanged(const ViewSettings &settings);
    void thumbnailsMustBeRefreshed(int what);
    void filesUpdateRequested();
    void tabSettingsChanged(int maxLength, bool inCharacters, bool closeButtons, int iconKind);
};
