// The looks of films, from a folder of the user's choice. GUI thread.
#pragma once

#include "tools/adjust/dlgprocesspanel.h"

class DlgConvertFilm;

class DlgFilmPanel : public DlgProcessPanel {
    Q_OBJECT

public:
    explicit DlgFilmPanel(DlgConvertFilm *films);

    std::unique_ptr<BitmapProcessBase> createProcess() const override;
    QByteArray saveState() const override;
    bool restoreState(const QByteArray &state) override;
    void reset() override;

private:
    void onFolder();

    DlgConvertFilm *const films;
};
