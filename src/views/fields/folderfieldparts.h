// What the folder fields have in common.
#pragma once

#include <QString>

#include <functional>

class QToolButton;
class QWidget;

// With native separators and without a last one, unless that is all there is.
QString displayedFolder(const QString &folder);

QToolButton *createBrowseButton(QWidget *parent);
QToolButton *createFavoritesButton(QWidget *parent, const std::function<void(const QString &folder)> &onChosen);
