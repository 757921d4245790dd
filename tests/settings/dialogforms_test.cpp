// Opens every dialog, turns to each of its pages and measures what a user would see there.
// With VISTORIA_SCREENSHOTS naming a folder, a picture of each page is left in it (dark with VISTORIA_DARK).
// VISTORIA_LONG_TEXTS tells what a wordy translation would do to the layouts.
#include "app/about/aboutwindow.h"
#include "app/capture/capture.h"
#include "app/capture/dlgcapture.h"
#include "app/dlgnew.h"
#include "app/update/updatecheck.h"
#include "companions/associate/dlgfileassociation.h"
#include "companions/crashreporter/faultnote.h"
#include "core/knownformats.h"
#include "image/zovfileinfo.h"
#include "items/categories/dlgkeywordproperties.h"
#include "items/categories/dlgkeywordtree.h"
#include "items/maintenance/catalogtransfer.h"
#include "items/maintenance/dlgdbclean.h"
#include "items/maintenance/progressdialogs.h"
#include "items/model/itemmodel.h"
#include "items/model/selectionsource.h"
#include "platform/shell.h"
#include "settings/catalog/patheditwidget.h"
#include "settings/dlgedit.h"
#include "settings/dlgstartupwizard.h"
#include "settings/pages/dlgsettingsformat.h"
#include "tests/settings/settingsrun.h"
#include "tests/support/dialogs.h"
#include "tests/support/imagelibrary.h"
#include "tests/support/testing.h"
#include "tools/acquire/dlgacquireinto.h"
#include "tools/acquire/twainex.h"
#include "tools/adjust/adjustpanels.h"
#include "tools/adjust/dlgchangedepth.h"
#include "tools/adjust/dlgfilterpanel.h"
#include "tools/adjust/dlgpalette.h"
#include "tools/adjust/dlgprocess.h"
#include "tools/adjust/dlgresize.h"
#include "tools/adjust/dlgrotate.h"
#include "tools/adjust/dlgsetdpi.h"
#include "tools/adjust/dlguserfilter.h"
#include "tools/adjust/filterplugins/dlgadobeconfigure.h"
#include "tools/adjust/filterplugins/dlgadobeplugin.h"
#include "tools/convert/window/convertdialog.h"
#include "tools/convert/window/dlgconvert.h"
#include "tools/convert/window/dlghotfolder.h"
#include "tools/create/dlgbanner.h"
#include "tools/create/dlgcontactsheet.h"
#include "tools/create/dlgcreatemulti.h"
#include "tools/create/dlgsplit.h"
#include "tools/create/dlgstrip.h"
#include "tools/create/dlgvideogallery.h"
#include "tools/create/dlgwallpaper.h"
#include "tools/create/dlgwebcapture.h"
#include "tools/metadata/dlgclean.h"
#include "tools/metadata/fields/dlgiptchistoryedit.h"
#include "tools/metadata/files/dlgcomment.h"
#include "tools/metadata/files/dlgeditgps.h"
#include "tools/metadata/files/dlgtimestamp.h"
#include "tools/metadata/files/dlgtransfer.h"
#include "tools/metadata/iptc/dlgiptc.h"
#include "tools/metadata/templates/dlgiptctemplate.h"
#include "tools/metadata/xmp/dlgeditxmp.h"
#include "tools/paint/dlgpresetsmanage.h"
#include "tools/paint/paintdialog.h"
#include "tools/paint/paintwidget.h"
#include "tools/print/dlgprint.h"
#include "tools/rename/dlgrename.h"
#include "tools/rename/dlgrenamedup.h"
#include "tools/search/faces/dlgtagphoto.h"
#include "tools/search/similar/dlgsimilar.h"
#include "tools/search/similar/dlgsimilarresult.h"
#include "tools/search/window/dlgsearch.h"
#include "tools/share/dlgemail.h"
#include "tools/share/dlgemailsettings.h"
#include "tools/share/dlgftp.h"
#include "tools/share/dlgplugins.h"
#include "tools/share/dlgupload.h"
#include "tools/slideshow/dlgslideshow.h"
#include "tools/slideshow/dlgtransitioneffects.h"
#include "tools/transfer/dlgexport.h"
#include "tools/transfer/dlgfilelisting.h"
#include "tools/transfer/dlgimport.h"
#include "viewer/baseviewwindow.h"
#include "viewer/dlggoxy.h"
#include "views/categories/dlgcategorysetssettings.h"
#include "views/edit/bitmapviewprocess.h"
#include "views/edit/dlgcropsize.h"
#include "views/edit/dlggrid.h"
#include "views/edit/dlgsizeedit.h"
#include "views/filelist/filelistwidget.h"
#include "views/files/copier/qtcopydialog.h"
#include "views/files/copier/qtotherdialog.h"
#include "views/files/dlgarchive.h"
#include "views/files/dlgfile.h"
#include "views/files/dlgfilereplace.h"
#include "views/files/dlgopenwith.h"
#include "views/files/options/dlgreadwritesettings.h"
#include "views/files/options/dlgwritesettings.h"
#include "views/files/savefiledialog.h"
#include "views/folders/dlgrenamefile.h"
#include "views/picture/mybitmapview.h"
#include "widgets/dlghistorylist.h"
#include "widgets/dlgmessage.h"
#include "widgets/fieldnames.h"
#include "widgets/screenreader.h"
#include "widgets/theme/theme.h"
#include "widgets/threadprogress.h"

#include <QAccessible>
#include <QGroupBox>
#include <QHeaderView>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QScreen>
#include <QTabWidget>
#include <QTranslator>
#include <QTreeView>

// What a laptop's 1366 x 768 leave beside a panel and the title bar.
static constexpr QSize smallestScreen(1366, 700);

using Opener = std::function<void()>;
// QtTest hands the values of a data row over in a QVariant, which takes only types that are
// declared to it.
Q_DECLARE_METATYPE(Opener)

static QString describe(const QWidget *widget)
{
    return QString("%1 %2 '%3'")
        .arg(widget->metaObject()->className(), widget->objectName(), widget->property("text").toString());
}

// Counted from the corner of the window, so that widgets with different parents can be compared.
static QRect placeOf(const QWidget *widget)
{
    return { widget->mapTo(widget->window(), QPoint()), widget->size() };
}

// The rest is scrolled out of sight.
static QRect shownPartOf(const QWidget *widget)
{
    // Cut down to the area of one parent after the other. A control at y = 500 in a scroll area
    // that shows 0 to 299 ends up with an empty rectangle, which overlaps nothing.
    QRect part = placeOf(widget);
    for (const QWidget *around = widget->parentWidget(); around; around = around->parentWidget())
        part &= placeOf(around);
    return part;
}

// Gathers the controls whose text could be cut off: labels, buttons, combo boxes and spin boxes.
static QWidgetList visibleControls(const QWidget *dialog)
{
    QWidgetList controls;
    for (QWidget *widget : dialog->findChildren<QWidget *>()) {
        const bool showsText = qobject_cast<QLabel *>(widget) || qobject_cast<QAbstractButton *>(widget)
            || qobject_cast<QComboBox *>(widget) || qobject_cast<QAbstractSpinBox *>(widget);
        // A window opened from the dialog is among its children too, but is laid out by itself.
        // Where the parent has no layout, it places its parts by its own rules, and the size hints
        // say little.
        if (showsText && widget->isVisible() && widget->window() == dialog && widget->parentWidget()->layout())
            controls << widget;
    }
    return controls;
}

// Compares the room each control has with the room it asks for, then looks for controls that cover
// one another and for tab bars that had to hide some tabs.
static QStringList cutOrOverlapping(const QWidget *dialog)
{
    QStringList faults;
    const QWidgetList controls = visibleControls(dialog);
    for (const QWidget *control : controls) {
        QSize needed = control->minimumSizeHint();
        // For a text that wraps, the height depends on the width it was really given, so the
        // general hint would be wrong.
        if (control->hasHeightForWidth())
            needed.setHeight(control->heightForWidth(control->width()));
        // Buttons without a text can be drawn smaller than their hint without losing a word.
        const bool isIcon = qobject_cast<const QAbstractButton *>(control) && control->property("text") == "";
        if (!isIcon && (control->width() < needed.width() || control->height() < needed.height()))
            faults << "cut: " + describe(control);
        // inherits() goes by the class names up the line, so a DecimalSpinBox has to be exempted
        // by name.
        if (control->inherits("QDoubleSpinBox") && !control->inherits("DecimalSpinBox"))
            faults << "reads one decimal sign only: " + describe(control);
        for (const QWidget *other : controls) {
            // Comparing the pointers lets each pair through in one of its two orders, and a
            // control isn't compared with itself. Only the parts in sight count, as scrolled
            // content may lie behind the buttons.
            if (control < other && shownPartOf(control).intersects(shownPartOf(other)))
                faults << "overlapping: " + describe(control) + " and " + describe(other);
        }
    }
    for (const QTabBar *tabs : dialog->findChildren<QTabBar *>()) {
        // A bar narrower than its hint has to scroll its tabs, and some can't be seen.
        if (tabs->isVisible() && tabs->sizeHint().width() > tabs->width())
            faults << "tabs out of sight beside " + tabs->tabText(0);
    }
    return faults;
}

// Disabled controls count too: they keep their place when they are enabled.
static QWidgetList tabStops(const QWidget *dialog)
{
    QWidgetList stops;
    // The focus chain is a ring through the whole window, so the walk ends when it is back at the
    // dialog.
    for (QWidget *widget = dialog->nextInFocusChain(); widget != dialog; widget = widget->nextInFocusChain()) {
        // A widget with a focus proxy passes the focus on. The proxy is met in the chain by itself
        // and would be counted twice.
        if (widget->isVisible() && widget->window() == dialog && (widget->focusPolicy() & Qt::TabFocus)
            && !widget->focusProxy())
            stops << widget;
    }
    return stops;
}

// The Tab key goes on as one reads: to the right, down, or up into the next column. Once in a round it goes back.
static QStringList stepsBack(const QWidget *dialog)
{
    QStringList steps;
    const QWidgetList stops = tabStops(dialog);
    for (int i = 0; i < stops.size(); ++i) {
        // The remainder leads from the last stop back to the first, so the round is complete.
        const QWidget *from = stops[i], *to = stops[(i + 1) % stops.size()];
        // From a field at x = 0 to 99 to one at x = 120 is onward, even if the second is higher
        // up. To a field below is onward too, however far to the left it lies.
        const bool onward = placeOf(to).left() > placeOf(from).right() || placeOf(to).top() > placeOf(from).bottom();
        // Going from a widget to something inside it is no step back, though the inner one neither
        // begins to the right of it nor below it.
        if (!onward && !from->isAncestorOf(to))
            steps << "Tab goes back from " + describe(from) + " to " + describe(to);
    }
    // One step back is the return to the start. With more than one, all are reported, since it
    // isn't known which of them is that return.
    return steps.size() > 1 ? steps : QStringList();
}

// The order alone doesn't tell: a widget that hands the focus on can make the key skip others.
static QStringList outOfReach(QWidget *dialog)
{
    QStringList faults;
    QWidgetList missed = tabStops(dialog);
    // Two rounds and two presses more, as the focus may start anywhere: five stops get twelve
    // presses.
    for (int presses = 2 * missed.size() + 2; presses > 0; --presses) {
        // The key goes to the dialog and not to the widget with the focus, so a text field that
        // keeps Tab for itself can't hold up the round.
        QTest::keyClick(dialog, Qt::Key_Tab);
        QWidget *focused = dialog->focusWidget();
        missed.removeOne(focused);
        if (focused && !focused->isVisible())
            faults << "Tab stops at the hidden " + describe(focused);
    }
    for (const QWidget *stop : qAsConst(missed)) {
        // Tab passes by disabled widgets, and of a group of radio buttons it visits just one. The
        // focus policy is asked once more, since it can have changed during the round.
        if (stop->isEnabled() && (stop->focusPolicy() & Qt::TabFocus) && !stop->inherits("QRadioButton"))
            faults << "Tab doesn't reach " + describe(stop);
    }
    // The second round finds the same hidden widgets again.
    faults.removeDuplicates();
    return faults;
}

// Alt and a letter that several controls share only moves the focus, and doesn't press anything.
static QStringList sharedLetters(const QWidget *dialog)
{
    QMap<QKeySequence, QStringList> owners;
    for (const QWidget *widget : dialog->findChildren<QWidget *>()) {
        if (!widget->isVisible() || widget->window() != dialog)
            continue;
        // Group boxes have a title; for other widgets the property is missing and gives an empty
        // text, which has no letter.
        QStringList texts{ widget->property("title").toString() };
        // A label's letter works only when the label has a buddy to give the focus to. For widgets
        // that are no labels the first half is true and their text counts.
        if (const auto *label = qobject_cast<const QLabel *>(widget); !label || label->buddy())
            texts << widget->property("text").toString();
        if (const auto *tabs = qobject_cast<const QTabBar *>(widget)) {
            for (int tab = 0; tab < tabs->count(); ++tab)
                texts << tabs->tabText(tab);
        }
        // What stands in a line edit is content, and an ampersand there marks no letter.
        const bool isTyped = qobject_cast<const QLineEdit *>(widget);
        for (const QString &text : isTyped ? QStringList() : texts)
            owners[QKeySequence::mnemonic(text)] << text;
    }
    // Texts without a marked letter were all gathered under the empty key sequence.
    owners.remove({});
    QStringList faults;
    for (auto letter = owners.cbegin(); letter != owners.cend(); ++letter) {
        if (letter->size() > 1)
            faults << letter.key().toString() + " belongs to '" + letter->join("' and '") + "'";
    }
    return faults;
}

// What a screen reader calls a control: the label that belongs to it, else its name.
static QString spokenName(QWidget *control)
{
    const QAccessibleInterface *reader = QAccessible::queryAccessibleInterface(control);
    // Qt names the title of a surrounding group box as a label too. It is passed over here so that
    // a label of the control's own is preferred.
    for (const auto &[label, relation] : reader->relations(QAccessible::Label)) {
        if (label->object() != control->parentWidget())
            return label->text(QAccessible::Name);
    }
    const QString name = reader->text(QAccessible::Name);
    const auto *box = qobject_cast<QComboBox *>(control);
    // The name of a combo box that can't be edited ends with the chosen entry, which tells the
    // value and not the purpose. A box called just "A4" while "A4" is chosen is left with an empty
    // name.
    return box && !box->isEditable() ? name.chopped(box->currentText().size()).trimmed() : name;
}

// The title of a box tells of a single field there, but not of one among several.
static QStringList withoutName(const QWidget *dialog)
{
    static const QRegularExpression letter("[[:alpha:]]");
    QStringList faults;
    // Fields are gathered by their box first, because whether the title is enough depends on how
    // many others in the same box are named by it.
    QMultiMap<const QWidget *, QWidget *> calledAfterBox;
    for (QWidget *stop : tabStops(dialog)) {
        const QString name = spokenName(stop);
        const auto *box = qobject_cast<const QGroupBox *>(stop->parentWidget());
        const bool isButton = stop->inherits("QToolButton") || stop->inherits("QPushButton");
        if (isButton && !stop->inherits("MyColorButton") && stop->property("text") == "" && stop->toolTip().isEmpty())
            faults << "no tool tip for " + describe(stop);
        // A name made of digits or signs alone, such as a value, says nothing about the purpose.
        // Tab bars are exempt, as it is their tabs that have names.
        if (!name.contains(letter) && !stop->inherits("QTabBar"))
            faults << "no name for " + describe(stop);
        else if (box && name == box->title())
            calledAfterBox.insert(box, stop);
    }
    for (const QWidget *box : calledAfterBox.uniqueKeys()) {
        for (const QWidget *field : calledAfterBox.values(box)) {
            // With one field in the box, its title is a good name; with two or more, each of them
            // is reported.
            if (calledAfterBox.count(box) > 1)
                faults << "called after its box: " + describe(field);
        }
    }
    return faults;
}

// Only the frame tells which list has the keys.
static QStringList withoutFocusFrame(const QWidget *dialog)
{
    QStringList faults;
    for (QWidget *stop : tabStops(dialog)) {
        if (!qobject_cast<QAbstractItemView *>(stop) || !stop->isEnabled())
            continue;
        stop->setFocus();
        // The focus may be refused, and then there is nothing to see. The pixel is on the left
        // edge at half height, where the frame has to show in the highlight colour.
        if (stop->hasFocus()
            && stop->grab().toImage().pixelColor(0, stop->height() / 2) != stop->palette().color(QPalette::Highlight))
            faults << "no frame for the focus: " + describe(stop);
    }
    return faults;
}

template <class Dialog, class... Arguments>
static Opener plain(Arguments... arguments)
{
    // The arguments are copied into the opener, since the dialog is made long after plain has
    // returned. They are followed by a null parent. Naming QDialog::exec gets at the plain one
    // even where the dialog has an exec of its own that hides it.
    return [=] { Dialog(arguments..., nullptr).QDialog::exec(); };
}

template <class Editor>
static void editPicture()
{
    Bitmap picture(600, 400, ZOV_RGB);
    Editor().execForImage("/photo.jpg", picture, ZovFileInfo(), nullptr, {});
}

// For dialogs that work on selected files. The folder must hold at least one entry, or index(0) is
// invalid and nothing is selected. The model is declared before the selection that points to it,
// and so outlives it.
template <class Editor>
static void editFile(const QString &folder)
{
    ItemModel model;
    model.openFolder(folder + '/', false);
    QItemSelectionModel selection(&model);
    selection.select(model.index(0), QItemSelectionModel::Select | QItemSelectionModel::Rows);
    Editor().execForSelection(SelectionSource(&selection));
}

static void capturePage()
{
    QString url;
    int width = 0;
    runWebCaptureDialog(nullptr, url, width);
}

// To open it again as a modal one, as the test expects them. A slow window manager that hears of the hiding
// only after the second showing would leave it hidden.
static void hideWhenShown(QDialog *dialog)
{
    // A failing check leaves only this function, not the caller, but it is still recorded against
    // the test.
    QVERIFY(QTest::qWaitForWindowExposed(dialog, testing::patienceMs));
    dialog->hide();
}

static void searchFiles()
{
    QSettings &settings = AppSettings::instance()->settings();
    // One condition of each kind, so that the dialog opens with rows for a number, two dates, a
    // size with its unit, categories and a metadata field, and their layouts are measured as well.
    settings.setValue("Search/default",
        "rating equal_to 4\nfiledate_modified between 2020.01.02-00:00:00 2021.01.02-00:00:00\nfilesize between 1 5 mb\n"
        "category contains [3 7 ]\nXMP:null4  rating less_than 2\n");
    auto *dialog = new DlgSearch;
    dialog->execSearch("/");
    hideWhenShown(dialog);
    dialog->exec();
}

static void runSlideshowDialog()
{
    // Closing may already have deleted the dialog. The QPointer is null then, and deleting null
    // does nothing.
    const QPointer<DlgSlideshow> dialog = new DlgSlideshow(nullptr);
    dialog->execForFiles({});
    hideWhenShown(dialog);
    dialog->exec();
    delete dialog;
}

static void showWork()
{
    MyProgressThreadDialog dialog(nullptr, "Looking for films...");
    // everyPage takes a progress dialog with a hidden Cancel button for one that closes by itself
    // and wouldn't inspect it.
    dialog.cancelButton->show();
    // Usually the end of the work closes it.
    QObject::connect(&dialog, &QDialog::rejected, &dialog, &QDialog::accept);
    dialog.onProgressChanged(3, "IMG_0003.JPG");
    dialog.exec();
}

static void showUpdateNotice()
{
    QWidget window;
    // The UpdateCheck is gone at the end of this line. The dialog belongs to the window, where the
    // next line finds it and runs it as a modal one.
    UpdateCheck(&window).showUpdate("2.0", { "Changelog 2.0", "New: everything" });
    window.findChild<QDialog *>()->exec();
}

// The dialog is shown without waiting, so it is looked up among the children of the window, hidden
// and then run again as a modal one. The window owns it and must stay until that has ended.
static void showFileProperties(const QString &path)
{
    QWidget window;
    QVERIFY(platform::showProperties({ path }, &window));
    auto *dialog = window.findChild<QDialog *>();
    hideWhenShown(dialog);
    dialog->exec();
}

static void showImageProperties(const QString &path)
{
    BaseViewWindow viewer(nullptr, nullptr);
    viewer.open(path, nullptr);
    viewer.onProperties();
}

// The buttons are found by their object names. If one is renamed in its form, findChild gives null
// here, so the names have to be changed together.
static void namePaintPreset()
{
    PaintWidget editor(nullptr);
    editor.findChild<QToolButton *>("tbAddLine")->click();
    editor.findChild<QPushButton *>("pbAddPreset")->click();
}

static void showBatchInput(const QString &path)
{
    DlgConvert converter;
    // Stands for a double click on the file in the list, without having to find its place on the
    // screen.
    emit converter.findChild<FileListWidget *>()->doubleClicked(path);
}

// Takes over the dialog, gives it a picture of 600 x 400 and runs it. The view, the undo stack and
// the process are made here as they refer to one another, and live until exec has returned.
static void adjustPicture(EditDialog *dialog)
{
    // Declared first, so the dialog is deleted last, after the objects it worked on.
    const std::unique_ptr<EditDialog> owner(dialog);
    MyBitmapView view;
    BitmapUndoStack stack;
    stack.view = &view;
    view.setBitmap(QString("/photo.jpg"), Bitmap(600, 400, ZOV_RGB), ZovFileInfo());
    BitmapViewProcess edit(&view, &stack);
    dialog->exec(edit);
}

static Opener drawing(const char *tool)
{
    return [=] {
        PaintDialog dialog(nullptr);
        dialog.findChild<QToolButton *>(tool)->click();
        dialog.edit("/photo.jpg", Bitmap(600, 400, ZOV_RGB));
    };
}

// The dialog is created when the opener runs and not when the table of tests is built. Otherwise
// every adjustment dialog would exist at once.
static Opener adjustment(Adjustment adjustment)
{
    return [=] { adjustPicture(createAdjustmentDialog(nullptr, adjustment)); };
}

// Every text a third longer, as it is in German or Finnish.
class LongTexts : public QTranslator {
public:
    // No file is loaded, and Qt would take the translator for an empty one.
    bool isEmpty() const override { return false; }
    QString translate(const char *, const char *text, const char *, int) const override
    {
        const QString source = QString::fromUtf8(text);
        // Short texts, file filters, markup and texts with placeholders stay as they are: letters
        // added to "%1" or "*.jpg" would change what the program does with them.
        const bool isProse
            = source.size() > 3 && source[0].isLetter() && !source.contains(QRegularExpression("[{}<>%/*]"));
        // "Overwrite" has nine letters and gets 9 / 3 + 1 = 4 more, the "en d". The filler has 50
        // letters, so texts of about 150 and more grow by less than a third.
        const QString more = QString("en der Bilder anzeigen und alle weiteren speichern").left(source.size() / 3 + 1);
        // The dots at the end stay there, as they would in a translation.
        return !isProse ? source : source.endsWith("...") ? source.chopped(3) + more + "..." : source + more;
    }
};

// A dialog blocks in its exec, so the work is done from inside: everyPage has a handler called
// while a dialog is shown, then runs the opener. The handler's inspect goes through the rows of
// the settings, inspectTabs through the tabs, and inspectPage measures what is then visible. At
// the end inspect rejects the dialog, the opener returns, and everyPage looks at the faults and
// pages that were counted.
class DialogFormsTest : public QObject {
    Q_OBJECT

    LongTexts longTexts;

    // The scanner settings have a folder of their own, since the test of the file dialog counts on
    // exactly two files in the first one.
    QTemporaryDir folder, scannerDrivers;
    QStringList faults;
    int pagesSeen = 0;

    // Adds the faults of the page now in sight to the list, with the name of the page before each.
    // The checks press Tab and move the focus, so the page isn't left quite as it was found.
    void inspectPage(QDialog *dialog, const QString &page)
    {
        // A page that was just turned to gets its layout with the next events. Measured earlier,
        // it would still have its old sizes.
        QCoreApplication::processEvents();
        QStringList found = cutOrOverlapping(dialog) + stepsBack(dialog) + outOfReach(dialog) + sharedLetters(dialog)
            + withoutName(dialog) + withoutFocusFrame(dialog);
        // A window that was squeezed below what it needs counts with the size it needs.
        const QSize size = dialog->size().expandedTo(dialog->minimumSizeHint());
        // Bounding changes the size if either side is too long: 1400 x 600 becomes 1366 x 600 and
        // is reported, while 1366 x 700 still fits.
        if (size.boundedTo(smallestScreen) != size)
            found << QString("too large: %1 x %2").arg(size.width()).arg(size.height());
        for (const QString &fault : qAsConst(found))
            faults << page + ": " + fault;

        ++pagesSeen;
        // The picture is named after the data row and the page, as in "settings-03.png". It is
        // taken after the checks, with the focus where they left it.
        if (const QString pictures = qEnvironmentVariable("VISTORIA_SCREENSHOTS"); !pictures.isEmpty())
            dialog->grab().save(
                QString("%1/%2-%3.png").arg(pictures, QTest::currentDataTag()).arg(pagesSeen, 2, 10, QChar('0')));
    }

    // Turns to every tab of the first tab widget whose bar is in sight, and calls itself for the
    // page behind the tab. A page with no such widget is the end of the way and is inspected. The
    // name grows along, as in "Options > Size".
    void inspectTabs(QDialog *dialog, const QWidget *within, const QString &page)
    {
        QCoreApplication::processEvents();
        for (QTabWidget *tabs : within->findChildren<QTabWidget *>()) {
            // Without a visible bar the user can't turn the pages, so the widget is treated as a
            // part of the page it is on.
            if (!tabs->tabBar()->isVisible() || tabs->count() == 0)
                continue;
            for (int tab = 0; tab < tabs->count(); ++tab) {
                tabs->setCurrentIndex(tab);
                inspectTabs(dialog, tabs->currentWidget(), page + " > " + tabs->tabText(tab));
            }
            // Tab widgets further inside have been reached through the pages of this one. Going on
            // would visit them a second time.
            return;
        }
        inspectPage(dialog, page);
    }

    void inspect(QDialog *dialog)
    {
        // Runs on every way out, a failed check included. Without it the exec that shows the
        // dialog would not return, and the test would hang.
        const auto closeIt = qScopeGuard([dialog] { dialog->reject(); });
        QVERIFY(QTest::qWaitForWindowExposed(dialog, testing::patienceMs));
        const auto *settings = qobject_cast<DlgSettings *>(dialog);
        // Other dialogs have no list of pages, just tabs at most.
        if (!settings)
            return inspectTabs(dialog, dialog, dialog->windowTitle());
        // From the end, since a page is built when it is first shown, in whatever order.
        QListWidget *rows = pageList(*settings);
        for (int row = rows->count() - 1; row >= 0; --row) {
            rows->setCurrentRow(row);
            inspectTabs(dialog, dialog, rows->item(row)->text().trimmed());
        }
    }

private slots:
    // Runs once before the tests. The accessible names and the translator have to be in place
    // before the first dialog is built, as the dialogs are measured the way they first appear.
    void initTestCase()
    {
        serveScreenReaders();
        nameFieldsWhenShown();
        testing::startImageLibrary();
        startWithDefaults();
        if (qEnvironmentVariableIsSet("VISTORIA_LONG_TEXTS"))
            QCoreApplication::installTranslator(&longTexts);
        // The list of SANE's drivers, with nothing in it but its test driver. It offers a scanner
        // that needs no device, so the scan dialog can open on a computer without one. The
        // variable has to be set before SANE is first used.
        QVERIFY(testing::writeFile(scannerDrivers.filePath("dll.conf"), "test\n"));
        qputenv("SANE_CONFIG_DIR", scannerDrivers.path().toLocal8Bit());
        QImage photo(600, 400, QImage::Format_RGB32);
        photo.fill(Qt::darkCyan);
        // Two pictures of different sizes, 600 x 400 and 300 x 400, for the dialogs that compare
        // or list files.
        QVERIFY(photo.save(folder.filePath("old.png")) && photo.copy(0, 0, 300, 400).save(folder.filePath("new.png")));
    }

    // The table holds functions and no dialogs: each is opened when its row is run. By then this
    // function has returned, so the openers may capture this, which lives on, or copies, but no
    // reference to a local variable.
    void everyPage_data()
    {
        const auto replaceQuestion = [this] {
            QString target = folder.filePath("old.png");
            DlgFileReplace().ask(folder.filePath("new.png"), target);
        };
        const auto openWith = [] {
            QStringList names{ "Editor" }, paths{ "/usr/bin/editor" }, parameters{ "" };
            DlgOpenWith(names, paths, parameters, nullptr).editPrograms();
        };
        const auto keyword = [] {
            KeywordProperties record;
            DlgKeywordProperties::editProperties(nullptr, record);
        };
        const auto maintenance = [] {
            DBCleanOptions options;
            DlgDBClean::exec(nullptr, options);
        };
        const auto alike = [this] {
            SimilarFiles group;
            for (const char *name : { "old.png", "new.png" })
                group.append(std::make_shared<SimilarFileEntry>(folder.filePath(name), 1000, 0));
            DlgSimilarResult(nullptr).execFor({ group }, SimilarImageContent);
        };
        const auto batchRename = [this] {
            RenamePlan plan;
            const QStringList paths{ folder.filePath("old.png"), folder.filePath("new.png") };
            DlgRename::planRename(nullptr, ItemSelection::fromPaths(paths), &plan);
        };
        const auto copying = [] {
            QtFileCopier copier;
            QtCopyDialog(&copier).exec();
        };
        const auto movedFolder = [] {
            QString from = "/media/photos/", to;
            execPathInputDialog(nullptr, "Move", "Old folder:", from, "New folder:", to);
        };
        // A pointer, so that [=] in the rows below copies the pointer and the dialogs get the
        // options themselves.
        LoadOptions *options = LoadOptions::instance();
        // The name of a row is also the beginning of its pictures' names, so it has to be unique
        // and fit for a file name.
        const QPair<const char *, Opener> dialogs[] = {
            { "settings", [] { DlgSettings().execAndApply(DlgSettings::GeneralRequest); } },
            { "wizard", plain<DlgStartupWizard>() },
            { "about", [] { showAboutDialog(nullptr); } },
            { "update", showUpdateNotice },
            { "question",
                [] {
                    DlgMessage::ask(nullptr, "Confirm Save", "</photo.jpg> already exists!",
                        "Do you want to overwrite it?", DlgMessage::OverwriteFile, DlgMessage::YesNo);
                } },
            { "work", showWork },
            { "fileproperties", [this] { showFileProperties(folder.filePath("old.png")); } },
            { "imageproperties", [this] { showImageProperties(folder.filePath("old.png")); } },
            { "new", [] { askForNewImage(nullptr); } },
            { "copy", [] { DlgFile::getFolder(nullptr, true); } },
            { "replace", replaceQuestion },
            { "failure", plain<QtOtherDialog>("/media/card/a.jpg", "/home/ann/Pictures/a.jpg", "The disk is full") },
            { "copying", copying },
            { "folderjob", plain<MyProgressDialog>() },
            { "rename", [] { DlgRenameFile::askNewName(nullptr, "beach.jpg"); } },
            { "batchrename", batchRename },
            { "samenames",
                [] {
                    DuplicateNameOptions same;
                    editDuplicateNameOptions(nullptr, same);
                } },
            { "openwith", openWith },
            { "save", [this] { SaveFileDialog(nullptr, folder.filePath("old.png"), 0).exec(); } },
            { "write", [=] { DlgWriteSettings(-1, nullptr).exec(options->saveSettings); } },
            { "formats", [=] { DlgReadWriteSettings().editOptions(*options, options->saveSettings); } },
            { "archive", plain<DlgArchive>() },
            { "email", plain<DlgEmail>() },
            { "account", plain<DlgEmailSettings>(SmtpAccount()) },
            { "ftp", [] { DlgFtp::execForFiles(nullptr, {}); } },
            { "upload", [] { DlgUpload(nullptr).execFor(QString("/photo.jpg")); } },
            { "addons", plain<DlgPlugins>() },
            { "associate", plain<DlgFileAssociation>() },
            { "crash", [] { Faultnote(CrashDetails()).exec(); } },
            { "clean", [] { DlgClean().exec(true); } },
            { "convert",
                [] {
                    ConvertDialog dialog;
                    execConvertDialog(&dialog, { testing::dataPath("views/picture/blink.png") });
                } },
            { "batchinput", [this] { showBatchInput(folder.filePath("old.png")); } },
            { "hotfolders", [] { DlgHotFolder().execSettings(); } },
            { "keyword", keyword },
            { "category", [] { DlgKeywordTree::select(nullptr, {}, DlgKeywordTree::NewParent); } },
            { "catalogexport", [] { runCatalogExport(nullptr); } },
            { "movedfolder", movedFolder },
            { "style", [] { DlgEdit().editStyleSheets("QWidget { color: red }", {}); } },
            { "batchformats", [] { DlgSettingsFormat::execInDialog(nullptr); } },
            { "sets", [] { DlgCategorySetsSettings::run(nullptr); } },
            { "maintenance", maintenance },
            { "iptc", editPicture<DlgIptc> },
            { "xmp", editPicture<DlgEditXMP> },
            { "gps", [this] { editFile<DlgEditGps>(folder.path()); } },
            { "dates", [this] { editFile<DlgTimestamp>(folder.path()); } },
            { "comment", [this] { editFile<DlgComment>(folder.path()); } },
            { "transfer", [this] { editFile<DlgTransfer>(folder.path()); } },
            { "template", [] { DlgIptcTemplate::getTemplate(nullptr, "/", true, nullptr, true); } },
            { "values",
                [] {
                    QStringList values("Oslo");
                    DlgIptcHistoryEdit::editHistory(nullptr, values);
                } },
            { "sheet", [this] { DlgContactSheet(nullptr).run({ folder.filePath("old.png") }); } },
            { "join", [this] { DlgStrip(nullptr).run({ folder.filePath("old.png") }); } },
            { "pages", [] { DlgCreateMulti(nullptr).runCreateMultiDialog({}); } },
            { "split", [this] { DlgSplit(nullptr).runSplitDialog({ folder.filePath("old.png") }); } },
            { "banner", [] { DlgBanner(nullptr).run({}); } },
            { "wallpaper", [this] { DlgWallpaper(nullptr).runForPicture(folder.filePath("old.png")); } },
            { "slideshow", runSlideshowDialog },
            { "transitions",
                [] {
                    QList<int> effects;
                    int duration = 500;
                    DlgTransitionEffects(nullptr).execForEffects(effects, duration);
                } },
            { "gallery", [] { DlgVideoGallery(nullptr).run({}); } },
            { "listing", [] { DlgFileListing(nullptr).execFor(SelectionSource()); } },
            { "import", [] { DlgImport(nullptr).execImport(); } },
            { "export", [this] { DlgExport(nullptr).init(folder.filePath("old.png")); } },
            { "similar", [this] { DlgSimilar(nullptr).execFor(folder.path()); } },
            { "alike", alike },
            { "search", searchFiles },
            { "faces", [] { DlgTagPhoto().execFor(SelectionSource()); } },
            { "webpage", capturePage },
            { "capture",
                [] {
                    CaptureSettings settings;
                    DlgCapture::exec(nullptr, settings);
                } },
            { "print",
                [this] {
                    // One of the two files doesn't exist, so the dialog is also seen with a
                    // picture it can't load.
                    DlgPrint::execForFiles(nullptr, { folder.filePath("old.png"), "/gone.png" });
                } },
            { "scan", [] { TwainEx(nullptr, nullptr).scan(); } },
            { "scanfiles", [] { DlgAcquireInto(nullptr).exec(); } },
            { "name", [] { DlgHistoryList::askName(nullptr, { "Holidays" }); } },
            { "cropsizes", [] { DlgCropSize().editPresets(); } },
            { "size", plain<DlgSizeEdit>() },
            { "grid", plain<DlgGrid>() },
            { "goto", plain<DlgGoXY>() },
            { "crop", adjustment(Adjustment::AutoCrop) },
            { "offset", adjustment(Adjustment::Offset) },
            { "oldcamera", adjustment(Adjustment::OldCamera) },
            { "shadows", adjustment(Adjustment::ShadowHighlight) },
            { "whitebalance", adjustment(Adjustment::WhiteBalance) },
            { "posterize", adjustment(Adjustment::Posterize) },
            { "solarize", adjustment(Adjustment::Solarize) },
            { "vignetting", adjustment(Adjustment::Vignetting) },
            { "sepia", adjustment(Adjustment::Sepia) },
            { "conbright", adjustment(Adjustment::Conbright) },
            { "enhance", adjustment(Adjustment::EnhanceColors) },
            { "curves", adjustment(Adjustment::Curves) },
            { "levels", adjustment(Adjustment::Levels) },
            { "film", adjustment(Adjustment::Film) },
            { "effects", [] { adjustPicture(createFilterDialog(nullptr)); } },
            { "resize", [] { adjustPicture(new DlgResize(nullptr, DlgResize::Picture)); } },
            { "canvas", [] { adjustPicture(new DlgResize(nullptr, DlgResize::Canvas)); } },
            { "rotate", [] { adjustPicture(new DlgRotate(nullptr)); } },
            { "depth", [] { adjustPicture(new DlgChangeDepth(nullptr)); } },
            { "plugins", [] { adjustPicture(new DlgAdobePlugin(nullptr)); } },
            { "pluginfolders", [] { DlgAdobeConfigure(nullptr).exec(); } },
            { "userfilter", [] { adjustPicture(new DlgUserFilter(nullptr)); } },
            { "drawline", drawing("tbAddLine") },
            { "drawtext", drawing("tbAddText") },
            { "drawcallout", drawing("tbAddCallout") },
            { "drawpreset", namePaintPreset },
            { "drawpresets", [] { DlgPresetsManage(nullptr).editPresets(); } },
            { "resolution",
                [] {
                    Bitmap picture(600, 400, ZOV_RGB);
                    DlgSetDpi(nullptr).exec(picture);
                } },
            { "palette",
                [] {
                    BitmapPalette palette;
                    palette.colorCount = 16;
                    DlgPalette().exec(palette);
                } },
        };
        QTest::addColumn<Opener>("open");
        for (const auto &[name, open] : dialogs)
            QTest::newRow(name) << open;
    }

    // Opens one dialog of the table and fails if a page of it has a fault, or if no page was seen.
    void everyPage()
    {
        QFETCH(Opener, open);
        applyTheme(qEnvironmentVariableIsSet("VISTORIA_DARK") ? Theme::Dark : Theme::Default);
        // The object is the same for all rows, so what the row before has found must go.
        faults.clear();
        pagesSeen = 0;
        QObject user;
        testing::whileShown<QDialog>(&user, [this](QDialog *dialog) {
            const auto *progress = qobject_cast<MyProgressThreadDialog *>(dialog);
            // Such a dialog is closed by the end of its work. Rejecting it would break off that
            // work before the dialog under test has come up.
            const bool goesByItself = progress && progress->cancelButton->isHidden();
            // Once a page has been seen, later dialogs are left alone, and so is the same one if
            // the handler is called for it again.
            if (pagesSeen == 0 && !goesByItself)
                inspect(dialog);
        });
        // Returns when inspect has rejected the dialog, so the counts below are final.
        open();
        // Without this, a dialog that doesn't open at all would pass for one without faults.
        QVERIFY(pagesSeen > 0);
        // All are printed before the comparison fails, so one run tells everything there is to
        // mend.
        for (const QString &fault : qAsConst(faults))
            qWarning("%s", qPrintable(fault));
        QCOMPARE(faults.size(), 0);
    }

    // For weak eyes: what doesn't fit scrolls, and the buttons stay in sight.
    void aFormTallerThanTheScreenScrolls_data()
    {
        // The number is the size of the font in points. The values of a row are passed on in the
        // order in which the columns are added below.
        const std::tuple<const char *, int, Opener> dialogs[] = {
            { "wizard", 34, plain<DlgStartupWizard>() },
            { "account", 34, plain<DlgEmailSettings>(SmtpAccount()) },
            { "settings", 26, [] { DlgSettings().execAndApply(DlgSettings::GeneralRequest); } },
            { "print", 26, [this] { DlgPrint::execForFiles(nullptr, { folder.filePath("old.png") }); } },
            { "convert", 26,
                [this] {
                    ConvertDialog dialog;
                    execConvertDialog(&dialog, { folder.filePath("old.png") });
                } },
            { "save", 26, [this] { SaveFileDialog(nullptr, folder.filePath("old.png"), 0).exec(); } },
        };
        QTest::addColumn<int>("points");
        QTest::addColumn<Opener>("open");
        for (const auto &[name, points, open] : dialogs)
            QTest::newRow(name) << points << open;
    }

    void aFormTallerThanTheScreenScrolls()
    {
        QFETCH(int, points);
        QFETCH(Opener, open);
        const QFont usualFont = QApplication::font();
        // The font belongs to the application, so it is reset even if a check fails, or the tests
        // after this one would be measured in large letters.
        const auto resetFont = qScopeGuard([&] { QApplication::setFont(usualFont); });
        QFont largeFont = usualFont;
        largeFont.setPointSize(points);
        QApplication::setFont(largeFont);
        QObject user;
        bool seen = false;
        testing::whileShown<QDialog>(&user, [&](QDialog *dialog) {
            // One look is enough, and further calls must not go through a dialog that is already
            // closing.
            if (seen)
                return;
            seen = true;
            // Here too the dialog has to be rejected on every way out, as open() waits for it.
            const auto closeIt = qScopeGuard([dialog] { dialog->reject(); });
            QVERIFY(QTest::qWaitForWindowExposed(dialog, testing::patienceMs));
            const QSize screen = dialog->screen()->availableSize();
            // Tried for a while, since the window may reach its final size only after it has
            // appeared.
            QTRY_COMPARE(dialog->size().boundedTo(screen), dialog->size());
            // What is scrolled away still has to be reached with the keyboard.
            QCOMPARE(outOfReach(dialog), QStringList());
            const QList<QPushButton *> buttons = dialog->findChildren<QPushButton *>();
            // A button that is scrolled out of sight still counts as visible in Qt. Its visible
            // region is empty, though, and that tells the difference. The ampersand is taken out,
            // so "&Close" matches as well.
            const auto leaves = [&](const QPushButton *button) {
                return button->isVisible() && QStringList{ "Cancel", "Close" }.contains(button->text().remove('&'))
                    && !button->visibleRegion().isEmpty();
            };
            QVERIFY(std::any_of(buttons.begin(), buttons.end(), leaves));
        });
        open();
        // The checks in the handler leave just the handler when they fail, and if it is never
        // called they check nothing. This catches the second case.
        QVERIFY(seen);
    }

    void theFileDialogCanBeReadInTheDark()
    {
        applyTheme(Theme::Dark);
        QFileDialog dialog(nullptr, {}, folder.path());
        dialog.show();
        // The name is the one Qt's own file dialog gives to its button for the parent folder, so
        // this needs that dialog and not one of the desktop.
        const QImage arrow = dialog.findChild<QToolButton *>("toParentButton")->icon().pixmap(16).toImage();
        for (int y = 0; y < arrow.height(); ++y) {
            // Pixels that are more than half transparent don't count. The others must be light,
            // above 180 of 255, to stand out from the dark background.
            for (int x = 0; x < arrow.width(); ++x)
                QVERIFY(arrow.pixelColor(x, y).alpha() < 128 || arrow.pixelColor(x, y).lightness() > 180);
        }
        const auto *files = dialog.findChild<QTreeView *>();
        // The two pictures made at the start. The model reads the folder in the background, so the
        // rows arrive a little later.
        QTRY_COMPARE(files->model()->rowCount(files->rootIndex()), 2);
        // Column 3 of Qt's file model is the date of the last change, after name, size and type.
        const QModelIndex date = files->model()->index(0, 3, files->rootIndex());
        // The column must be wider than the date written in it, or the end would be cut off.
        QTRY_VERIFY(files->columnWidth(3) > files->fontMetrics().horizontalAdvance(date.data().toString()));
        // The columns together fit into the width of the header, so the list doesn't need to
        // scroll sideways.
        QTRY_VERIFY(files->header()->length() <= files->header()->width());
    }
};

TEST_CLASS(DialogFormsTest)
#include "dialogforms_test.moc"
