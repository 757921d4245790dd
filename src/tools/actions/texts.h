// The texts that actions write: into pictures, and into command files.
#pragma once

#include <QString>

class QHBoxLayout;
class QTextEdit;
class QWidget;
struct ConvertTarget;
struct ZOV_BITMAP;

// The text with its placeholders filled in for one picture. Any thread.
QString textForPicture(
    const QString &text, const QString &sourcePath, const ZOV_BITMAP *image, const ConvertTarget &target);

// As one quoted argument. Quotes, line breaks and percent signs of the text would end it, or start commands.
QString quotedArgument(QString text);

// A field for such a text, with the button that offers the placeholders, as a row that more buttons fit into.
QTextEdit *createTextField(QWidget *panel, QHBoxLayout *row);
