#include "items/operations/progresssignalobject1.h"

ProgressSignalObject1::ProgressSignalObject1(QObject *parent)
    : QObject(parent)
{
}

#include "moc_progresssignalobject1.cpp"
