// What stands in the row of one add-on: a button to install it, or how far that is. GUI thread.
#pragma once

#include "tools/share/addoncatalogue.h"

#include <QWidget>

class QProgressBar;
class QPushButton;

class CustomTreeWidgetItem : public QWidget {
    Q_OBJECT

public:
    CustomTreeWidgetItem(const AddOnEntry &entry, bool installed);

    void updateProgressBar(qint64 received, qint64 total);
    void setInstalled();
    void offerAgain();

    const AddOnEntry entry;

signals:
    void downloadRequested(CustomTreeWidgetItem *row);

private:
    QPushButton *const button;
    QProgressBar *const bar;
};
