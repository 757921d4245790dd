/*
 * Hands argc and argv on to SingleApplication, argc by reference as Qt requires.
 */
#include "app/main/qxtapplication.h"

QxtApplication::QxtApplication(int &argc, char **argv)
    : SingleApplication(argc, argv)
{
}

#include "moc_qxtapplication.cpp"
