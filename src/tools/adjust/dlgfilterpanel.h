// The effects, in groups, each with the options of its batch action. GUI thread.
#pragma once

#include "tools/adjust/dlgprocesspanel.h"

class ActionRegistry;
class DlgProcess;
class ProcessBase;
class QScrollArea;
class QTreeWidget;
class QVBoxLayout;

class DlgFilterPanel : public DlgProcessPanel {
    Q_OBJECT

public:
    DlgFilterPanel();

    std::unique_ptr<BitmapProcessBase> createProcess() const override;
    QByteArray saveState() const override;
    bool restoreState(const QByteArray &state) override;
    void setBitmap(const Bitmap &image) override;

private:
    void fillList();
    const ProcessBase *selectedAction() const;
    void onSelectionChanged();

    const std::shared_ptr<const ActionRegistry> registry;
    QTreeWidget *twList;
    QScrollArea *scrollArea;
    QVBoxLayout *optionsLayout;
    QWidget *actionOptions = nullptr; // of the selected action
    QSize pictureSize;
};

// The caller runs and deletes the dialog.
DlgProcess *createFilterDialog(QWidget *parent);
