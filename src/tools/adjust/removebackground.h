// Makes the background of the shown picture transparent, by a mask from an add-on. GUI thread.
#pragma once

class BitmapViewProcess;
class QWidget;

// Tells the user when the add-on is missing.
void removeBackground(QWidget *parent, BitmapViewProcess &edit);
