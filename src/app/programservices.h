// All that exists once per process and that windows rely on: the settings records, the image library,
// the language, the look. main() makes it before the main window and destroys it afterwards, so a new
// process-wide record gets its line in load, save and release here. GUI thread.
#pragma once

#include <QTranslator>

struct CommandLine;

class ProgramServices {
public:
    // Also begins to decode the picture that the command line names.
    explicit ProgramServices(const CommandLine &commandLine);
    // Writes nothing. The windows must be gone, and with them their workers.
    ~ProgramServices();
    Q_DISABLE_COPY_MOVE(ProgramServices)

    // False when the settings could not be written. Shows nothing.
    bool save();
    // Instead of the destructor, when the process is about to end with its workers running.
    void abandon();

private:
    void installLanguage(bool english);
    void waitForWorkers();

    QTranslator programTexts, toolkitTexts;
};
