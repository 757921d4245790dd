// Asks how files are told apart that would get the same name.
#pragma once

class QWidget;
struct DuplicateNameOptions;

void editDuplicateNameOptions(QWidget *parent, DuplicateNameOptions &options);
