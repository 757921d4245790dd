// The program's application object; main() owns it.
#pragma once

#include "app/singleapplication.h"

class QxtApplication : public SingleApplication {
    Q_OBJECT

public:
    QxtApplication(int &argc, char **argv);

protected:
    bool event(QEvent *event) override;
};
