// The looks of films, as a list of pictures, and their intensity: in the batch action and in the viewer's panel.
#pragma once

#include "tools/actions/fieldpanel.h"

class QListWidget;
class QListWidgetItem;

class DlgConvertFilm : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgFilm)

public:
    DlgConvertFilm();

    // Lists its looks instead of the program's own. None is chosen then.
    void showFolder(const QString &folder);
    // Rows of the list; -1 is none.
    int currentFilm() const;
    void setCurrentFilm(int row);
    int findFilm(const QString &fileName) const;
    void setIntensity(int percent);

    ProcessParams params() const override;
    void setParams(const ProcessParams &params) override;

private:
    QListWidgetItem *addFilm(const QString &path);

    QListWidget *films;
    QSpinBox *intensity;
};
