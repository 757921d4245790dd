// The real main window inside the test's process, with the services that the program starts before it.
#pragma once

#include "app/commandline.h"
#include "app/lumora.h"
#include "app/pagemanager.h"
#include "app/pagetabs.h"
#include "app/programservices.h"

#include <memory>

class MainWindowTestBase : public QObject {
protected:
    // Once for a process. They load the settings, so a test changes those afterwards.
    void startServices() { services = std::make_unique<ProgramServices>(CommandLine()); }

    void openWindow()
    {
        window.reset();
        window = std::make_unique<Lumora>();
        tabs = window->findChild<PageTabs *>();
        pages = window->findChild<PageManager *>();
        window->show();
    }

    std::unique_ptr<ProgramServices> services;
    std::unique_ptr<Lumora> window;
    PageTabs *tabs = nullptr;
    PageManager *pages = nullptr;
};
