// Tells the user what the catalog could not keep.
#pragma once

class QString;
class QWidget;

// Called once by the main window; opens the catalog. From then on a rating, label or category that was not
// stored brings up one message over that window. So does, at once, a catalog file that had to be put aside.
void watchCatalogFailures(QWidget *window);

// For the end of a message about damage: a paragraph that names the newest backup, or nothing.
QString catalogBackupHint();
