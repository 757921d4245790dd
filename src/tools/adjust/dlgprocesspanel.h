// The base of the panels in the adjustment dialogs: the controls of one adjustment, which give the operation
// on a picture and can be stored as a preset. GUI thread; owned by the dialog that it is handed to.
#pragma once

#include "core/processparams.h"

#include <QWidget>

#include <memory>

class Bitmap;
class BitmapProcessBase;
class DlgConvertPanel;
class QSlider;
class QSpinBox;

class DlgProcessPanel : public QWidget {
    Q_OBJECT

public:
    // The options of a batch action serve here too; the panel takes them.
    explicit DlgProcessPanel(QWidget *parent = nullptr, DlgConvertPanel *options = nullptr);

    // A new operation with the current values. It runs on a worker, so it refers to nothing of the panel.
    virtual std::unique_ptr<BitmapProcessBase> createProcess() const = 0;
    // Stored presets hold these bytes: a version, then the values.
    virtual QByteArray saveState() const = 0;
    // False, with nothing changed, for bytes of another version.
    virtual bool restoreState(const QByteArray &state) = 0;
    virtual void reset();
    // The picture that is edited; called once, before the dialog is shown.
    virtual void setBitmap(const Bitmap &) {}

signals:
    void updateRequested();

protected:
    DlgConvertPanel *const options;

private:
    const ProcessParams defaults; // of the options
};

// One number with its slider.
class Dlg1SliderPanel : public DlgProcessPanel {
public:
    Dlg1SliderPanel(int minimum, int maximum, int first);

    QByteArray saveState() const override;
    bool restoreState(const QByteArray &state) override;
    void reset() override;

protected:
    int value() const;

private:
    QSpinBox *sbValue;
    const int first;
};
