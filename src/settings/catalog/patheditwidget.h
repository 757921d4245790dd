// A line for a folder's path with a button that asks for one, and the dialog that asks for an old and a new path.
#pragma once

#include <QWidget>

class QLineEdit;
class QToolButton;

class PathEditWidget : public QWidget {
    Q_OBJECT

public:
    explicit PathEditWidget(QWidget *parent = nullptr);

    QLineEdit *const line;
    QToolButton *const button;

public slots:
    void editPath();
};

// The second path starts as a copy of the first, and comes back with a last "/". False when the user cancels.
bool execPathInputDialog(QWidget *parent, const QString &title, const QString &firstLabel, QString &firstPath,
    const QString &secondLabel, QString &secondPath);
