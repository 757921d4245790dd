// What main() decides before the settings are loaded.
#pragma once

#include <QStringList>

// What "--help" or "--version" prints; empty when the arguments ask for neither.
QString answerTo(const QStringList &arguments);

bool isDpiScalingEnabled(int argc, char **argv);
// Before the application object exists. What the environment prescribes is left alone.
void enableDpiScaling();

// True while the program has no settings anywhere, unless an administrator has switched the wizard off.
bool isSetupWizardNeeded(const QStringList &arguments);
