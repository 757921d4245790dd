// What the About dialog and the About page show. It is filled once, when it is made.
#pragma once

#include <QUrl>
#include <QWidget>

class AboutWidget : public QWidget {
    Q_OBJECT

public:
    explicit AboutWidget(QWidget *parent = nullptr);
};

// Issue numbers and forum addresses become links, as far as the two addresses are known.
QString changelogHtml(QString text, const QUrl &bugTracker, const QUrl &forum);
