// The pop-up list of suggestions below a field.
#pragma once

class QCompleter;

// Enter closes the list, and then does what it does without one, unless a suggestion has been chosen. Qt lets the list
// take that key, so that the dialog's button would need a second one.
void letEnterThrough(QCompleter *completer);
