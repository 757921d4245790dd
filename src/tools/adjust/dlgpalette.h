// Edits the colours of a colour map, and which of them is transparent. GUI thread.
#pragma once

#include <QDialog>

#include <memory>

struct BitmapPalette;

namespace Ui {
class DlgPalette;
}

class DlgPalette : public QDialog {
    Q_OBJECT

public:
    explicit DlgPalette(QWidget *parent = nullptr);
    ~DlgPalette() override;

    using QDialog::exec;
    // True when the user accepted: the palette is changed.
    bool exec(BitmapPalette &palette);

private:
    void showColor(int index, const QColor &color);
    void showTransparency();
    void onColorHovered(int index, const QColor &color);
    void onColorSelected(int index, const QColor &color);
    void onColorEdited(int index, const QColor &color);
    void onLoad();
    void onSave();
    void onSetTransparency();
    void onClearTransparency();

    std::unique_ptr<Ui::DlgPalette> ui;
};
