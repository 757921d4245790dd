// The date and time fields of a form also read what people write or copy as a whole, in their own form: "12 Jun 1893"
// over the selected text, or "1893-06-12". By itself, Qt takes from that what fits the part under the cursor.
#pragma once

class QWidget;

// All that the form holds now, or the field itself. Years get four digits.
void readWholeDates(QWidget *form);
// To be asked before the values are used: false when a field in use holds a text that is no date, of which the user is
// then told.
bool datesAreReadable(QWidget *form);
