/*
 * Fills placeholders into the texts of actions, quotes them for a command file and builds the
 * field in which they are typed.
 */
#include "tools/actions/texts.h"

#include "core/icons.h"
#include "disk/sidefiles/descriptionfile.h"
#include "items/templates/templateengine.h"
#include "items/templates/templatemenu.h"
#include "tools/actions/processbase.h"

#include <QTextEdit>

QString textForPicture(
    const QString &text, const QString &sourcePath, const ZOV_BITMAP *image, const ConvertTarget &target)
{
    TemplateData data(sourcePath, image);
    data.nativeSeparators = true;
    data.counter = target.counter;
    data.outputName = target.destinationPath;
    // Without a brace the description of the picture is not looked up, which spares that work for
    // plain text.
    if (text.contains('{')) {
        data.annotation = DescriptionFile().description(sourcePath);
        data.flags |= TemplateData::HasAnnotation;
    }
    QString result;
    expandTemplate(result, text, QString(), sourcePath, data);
    return result;
}

QString quotedArgument(QString text)
{
    // The pair \r\n goes first, so that it gives one space and not two. The text 5% "a" becomes
    // "5%% 'a'".
    text.replace("\r\n", " ").replace('\n', ' ').replace('\r', ' ').replace('"', '\'').replace('%', "%%");
    return '"' + text + '"';
}

QTextEdit *createTextField(QWidget *panel, QHBoxLayout *row)
{
    auto *edit = new QTextEdit(panel);
    edit->setAcceptRichText(false);
    edit->setTabChangesFocus(true);
    edit->setFixedHeight(edit->fontMetrics().lineSpacing() * 4 + 12);
    auto *button = new QToolButton(panel);
    button->setIcon(namedIcon("arrow_right.png"));
    // With edit as the context the connection ends when the field is destroyed, so the menu never
    // gets a dangling field.
    QObject::connect(button, &QToolButton::clicked, edit, [=] {
        showTemplateMenu(button->mapToGlobal(button->rect().topRight()), edit,
            TemplateMenuNoFileIndex | TemplateMenuNoCatalogFields | TemplateMenuNoZoom | TemplateMenuNoCounter
                | TemplateMenuOutputNames | TemplateMenuXmp);
    });
    row->addWidget(edit);
    row->addWidget(button, 0, Qt::AlignTop);
    return edit;
}
