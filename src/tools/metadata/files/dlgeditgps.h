// Shows and sets the position at which photos were taken, in degrees or in degrees, minutes and seconds.
// ExifTool writes it.
#pragma once

#include "items/model/itemselection.h"
#include "items/operations/writtenfile.h"
#include "tools/metadata/files/positiontext.h"

#include <QDialog>

#include <memory>

class QDoubleSpinBox;
class SelectionSource;

namespace Ui {
class DlgEditGps;
}

// Into EXIF, and into XMP where that tells a position. Any thread.
Written writePosition(const QString &path, const Position &position);

class DlgEditGps : public QDialog {
    Q_OBJECT

public:
    explicit DlgEditGps(QWidget *parent = nullptr);
    ~DlgEditGps() override;

    // Whether something was written.
    bool execForSelection(const SelectionSource &source);

private slots:
    void updateCurrent();
    void onCopy();
    void onPaste();

private:
    using QDialog::exec;
    void linkAngle(QDoubleSpinBox *degrees, QLineEdit *text, const char *letters);
    void updateButtons();
    bool confirmShownAngles(const Position &position);
    void write(const ItemSelection &files);

    const std::unique_ptr<Ui::DlgEditGps> ui;
    bool written = false;
    bool hasAltitude = false; // of the file, or typed
    Position shown{};         // of the file; not a number where it has none
};
