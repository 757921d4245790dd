// How the desktop and its file manager know of the program. GUI thread.
#pragma once

class QWidget;

// "Browse with Vistoria" in the menu of folders.
bool hasBrowseWithVerbs();
void addBrowseWithVerbs();
void removeBrowseWithVerbs();

// Registers the program for its file types and opens the system's page of default programs.
void chooseFileAssociations(QWidget *parent);
