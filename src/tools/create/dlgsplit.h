// The dialog that cuts pictures into tiles, with the cuts drawn over a preview. Serves one command.
#pragma once

#include "image/picturesource.h"

#include <QDialog>

#include <memory>

struct SplitParams;

namespace Ui {
class DlgSplit;
}

class DlgSplit : public QDialog {
    Q_OBJECT

public:
    explicit DlgSplit(QWidget *parent);
    ~DlgSplit() override;

    void runSplitDialog(const PictureSources &pictures);

private:
    void connectControls();
    SplitParams params() const;
    int formatOfSource() const;
    void showPicture(int index);
    bool mayWriteFiles(const SplitParams &chosen);

    void onStart();
    void onUpdate();

    std::unique_ptr<Ui::DlgSplit> ui;
    PictureSources pictures;
    int current = 0;
};
