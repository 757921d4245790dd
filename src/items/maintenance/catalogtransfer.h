// The commands that export and import the category tree, and the categories of all files. Each asks for its
// file and returns when the work is done. GUI thread.
#pragma once

class QWidget;

void runCategoriesExport(QWidget *parent);
void runCategoriesImport(QWidget *parent);
void runCatalogExport(QWidget *parent);
void runCatalogImport(QWidget *parent);
