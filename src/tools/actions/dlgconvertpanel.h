// The base of the option panels: a small form with the parameters of one action. A panel knows neither
// the list that shows it nor the picture. GUI thread; owned by the widget that it is shown in.
#pragma once

#include "core/processparams.h"

#include <QWidget>

class DlgConvertPanel : public QWidget {
    Q_OBJECT

public:
    using QWidget::QWidget;

    // What the controls show. A new panel answers usable defaults.
    virtual ProcessParams params() const = 0;
    // Also takes texts, as scripts have them. Unknown names are ignored, missing ones read as zero or empty.
    virtual void setParams(const ProcessParams &params) = 0;

signals:
    void settingsChanged();

protected:
    // Panels stand in lists that are scrolled by the wheel, which must not change what it passes over.
    bool event(QEvent *event) override;
};
