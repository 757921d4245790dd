// The levels of all colours and of each of them, in the batch action and in the viewer's panel.
#pragma once

#include "tools/actions/dlgconvertpanel.h"
#include "tools/actions/leveltables.h"

#include <QCoreApplication>

#include <array>

class LevelSlider;
class QComboBox;
class QDoubleSpinBox;
class QSpinBox;
struct ZOV_BITMAP;

using LevelsOfChannels = std::array<LevelsChannel, 4>; // all colours, red, green, blue

class DlgConvertLevels : public DlgConvertPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertLevelsClass)

public:
    DlgConvertLevels();

    // Above the slider. The picture must stay as long as the panel.
    void showHistogram(const ZOV_BITMAP *picture);

    LevelsOfChannels levels() const;
    void setLevels(const LevelsOfChannels &levels);
    ProcessParams params() const override;
    void setParams(const ProcessParams &params) override;

private:
    QSpinBox *createLevelBox(int value);
    void onTypeChanged(int index);
    LevelsChannel shownLevels() const;
    void showLevels(const LevelsChannel &levels);

    QComboBox *type;
    LevelSlider *slider, *outSlider;
    QSpinBox *low, *high, *lowOut, *highOut;
    QDoubleSpinBox *gamma;
    LevelsOfChannels channels; // that of the shown one may be older than the boxes
    int currentChannel = 0;
};
