// What the start of the program does about the catalog. GUI thread.
#pragma once

class QWidget;

// Upgrades an old catalog and makes the daily backup. False when the program must end; the user knows why.
bool prepareCatalog();

// Opens the catalog on another thread, then tells the user whatever goes wrong with it.
void openCatalogInBackground(QWidget *window);
