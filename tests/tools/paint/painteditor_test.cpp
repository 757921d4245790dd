// A user in the paint editor, and what becomes of the picture.
#include "core/appsettings.h"
#include "image/zovfrontend.h"
#include "platform/colorprofiles.h"
#include "tests/tools/adjust/editrun.h"
#include "tools/paint/dlgpresetsmanage.h"
#include "tools/paint/paint2colorsbutton.h"
#include "tools/paint/paintbitmapview.h"
#include "tools/paint/paintdialog.h"
#include "tools/paint/paintimage.h"
#include "tools/paint/paintpresets.h"
#include "tools/paint/paintshapes.h"
#include "tools/paint/painttext.h"
#include "tools/paint/paintwidget.h"

#include <QFileDialog>
#include <QListWidget>
#include <QMenu>
#include <QPlainTextEdit>
#include <QScopeGuard>
#include <QSpinBox>
#include <QToolButton>

using namespace testing;

namespace {

// Plays the user of a PaintDialog. edit() runs the dialog, and while it is open the given function
// uses the tools through choose(), drag() and the child widgets. Items and undo steps can be
// looked at through view, during the call and after it.
class Editor {
public:
    Editor()
        : dialog(nullptr)
        , view(dialog.findChild<PaintBitmapView *>())
    {
        AppSettings::instance()->showAgain = 0;
    }

    // Answers what the editor answers. Its questions get the given answers, the last one for good.
    Bitmap edit(const Bitmap &picture, const std::function<void()> &use, QDialogButtonBox::StandardButton button,
        QList<QMessageBox::StandardButton> answers = { QMessageBox::Yes })
    {
        QObject user;
        // Both handlers must be in place before dialog.edit(), which returns only when the dialog
        // is closed.
        whenShown<PaintDialog>(&user, [&](PaintDialog *) {
            // mouse() takes one picture pixel for one pixel of the view, which holds at this zoom
            // only.
            view->zoom100();
            use();
            press(button);
            // Still open means that a question was answered with "No", so the user tries once
            // more.
            if (dialog.isVisible())
                press(button);
        });
        whileShown<QMessageBox>(&user, [&](QMessageBox *box) {
            ++questions;
            // With { No, Yes } the first question gets "No" and later ones "Yes". The last answer
            // is never taken out, so the list can't run empty.
            box->button(answers.size() > 1 ? answers.takeFirst() : answers.first())->click();
        });
        return dialog.edit("/photos/beach.jpg", picture);
    }

    void press(QDialogButtonBox::StandardButton button)
    {
        dialog.findChild<QDialogButtonBox *>("buttonBox")->button(button)->click();
    }

    void choose(const char *tool) { dialog.findChild<QToolButton *>(tool)->click(); }

    // In picture pixels.
    void mouse(QEvent::Type type, const QPoint &pixel)
    {
        // The scroll position is the distance between the two coordinate systems, so subtracting
        // it leads from the picture to the view.
        const QPoint position = pixel - view->scrollPosition();
        // As Qt reports it: a move has no button of its own but the left one held down, and after
        // a release none is held.
        QMouseEvent event(type, position, view->mapToGlobal(position),
            type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton,
            type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, Qt::NoModifier);
        QApplication::sendEvent(view, &event);
    }

    // With the same point twice this is a click with a move to where the mouse already is.
    void drag(const QPoint &from, const QPoint &to)
    {
        mouse(QEvent::MouseButtonPress, from);
        mouse(QEvent::MouseMove, to);
        mouse(QEvent::MouseButtonRelease, to);
    }

    // Must stay before view, because members are initialized in this order and view is looked up
    // in the finished dialog.
    PaintDialog dialog;
    PaintBitmapView *view;
    int questions = 0;
};

} // namespace

static Bitmap withMetadata(const Bitmap &picture, const QByteArray &profile = QByteArray())
{
    Bitmap copy = picture;
    // The copy shares its data with the original until here; without this the blocks would be
    // added to the caller's picture as well.
    copy.detach();
    copy.setDpi(144, 144, false);
    const QByteArray xmp = "<x:xmpmeta xmlns:x='adobe:ns:meta/'/>";
    // Taken after detach(), so that it points into the copy's own data.
    ZOV_METADATA_BLOCK **blocks = &copy.zovBitmap()->metadata;
    zovSetMetadataBlock(blocks, ZOV_BLOCK_XMP, xmp.constData(), size_t(xmp.size()));
    if (!profile.isEmpty())
        zovSetMetadataBlock(blocks, ZOV_BLOCK_ICC, profile.constData(), size_t(profile.size()));
    return copy;
}

// Metadata is a linked list that ends with a null pointer, so a picture without blocks gives
// false.
static bool holds(const Bitmap &picture, int blockType)
{
    for (const ZOV_METADATA_BLOCK *block = picture.metadata(); block; block = block->next) {
        if (block->type == blockType)
            return true;
    }
    return false;
}

// Checks that need the open editor stand in the function given to Editor::edit(). A failing
// QCOMPARE there returns from that function only, and edit() still presses the button, so the
// dialog doesn't stay open.
class PaintEditorTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { startImageLibrary(); }

    void returnEndsTheTypingOfASize()
    {
        Editor editor;
        const auto use = [&] {
            editor.choose("tbAddRectangle");
            editor.drag({ 10, 10 }, { 30, 30 });
            auto *thickness = editor.dialog.findChild<QSpinBox *>("sbThickness");
            thickness->setFocus();
            // With the old number selected, the "7" replaces it instead of being added to it.
            thickness->selectAll();
            QTest::keyClicks(thickness, "7");
            QTest::keyClick(thickness, Qt::Key_Return);
            QCOMPARE(thickness->value(), 7);
            // Return must not reach the dialog's default button while a number is being typed.
            QVERIFY(editor.dialog.isVisible());
        };
        editor.edit(everyKindOfPicture().first().second, use, QDialogButtonBox::Ok);
    }

    void everyKindOfPictureKeepsWhatIsNotPaintedOver()
    {
        for (const auto &[kind, plain] : everyKindOfPicture()) {
            const Bitmap picture = withMetadata(plain);
            Editor editor;
            const auto use = [&] {
                editor.choose("tbAddRectangle");
                // Without a contour, the pixel checked in the middle and the edges depend on the
                // filling alone.
                editor.dialog.findChild<QComboBox *>("cbFill")->setCurrentIndex(PaintFillObject::FillOnly);
                editor.drag({ 10, 10 }, { 30, 30 });
            };
            const Bitmap result = editor.edit(picture, use, QDialogButtonBox::Ok);
            QVERIFY2(!result.isNull(), kind);
            QCOMPARE(editor.questions, 0);
            QCOMPARE(result.size(), picture.size());
            QCOMPARE(result.xDpi(), 144);
            QVERIFY2(holds(result, ZOV_BLOCK_XMP), kind);

            // The result of a CMYK picture is compared as RGB, so the picture has to be converted
            // in the same way first.
            const QImage before = (picture.type() == ZOV_CMYK ? picture.toRgb() : picture)
                                      .toImage()
                                      .convertToFormat(QImage::Format_ARGB32);
            QImage after = result.toImage().convertToFormat(QImage::Format_ARGB32);
            QCOMPARE(after.pixel(20, 20), 0xFFFFFFFF); // the filling colour
            // The rectangle starts at 10, so rows 0 to 8 are above it; row 9 is left out as its
            // possible soft edge. In the same way the next check starts at column 32, two beyond
            // the corner at 30.
            QVERIFY2(after.copy(0, 0, 64, 9) == before.copy(0, 0, 64, 9), kind);
            QVERIFY2(after.copy(32, 0, 32, 48) == before.copy(32, 0, 32, 48), kind);
        }
    }

    void theResultIsWhatTheEditorShowed()
    {
        Editor editor;
        QImage shown;
        const auto use = [&] {
            // Large enough for the view to show the 300 × 200 picture as a whole, since grab()
            // sees only what is on the widget.
            editor.dialog.resize(900, 600);
            // The controls are set before anything is drawn, so that new items start with these
            // values.
            editor.dialog.findChild<QPlainTextEdit *>("teText")->setPlainText("Low tide");
            editor.dialog.findChild<QSpinBox *>("sbOpacity")->setValue(40);
            editor.dialog.findChild<QSpinBox *>("sbThickness")->setValue(5);
            editor.dialog.findChild<QComboBox *>("cbLineMode")->setCurrentIndex(PaintLineModeObject::ArrowsAtBothEnds);
            for (const char *effect : { "cbOutline", "cbShadow" })
                editor.dialog.findChild<QCheckBox *>(effect)->setChecked(true);
            // The text is placed with a click, the other items are drawn by dragging. They
            // overlap, so their order counts as well, and so does the opacity.
            const std::tuple<const char *, QPoint, QPoint> drawn[]
                = { { "tbAddRectangle", { 20, 20 }, { 120, 90 } }, { "tbAddEllipse", { 60, 50 }, { 200, 170 } },
                      { "tbAddCallout", { 150, 20 }, { 290, 120 } }, { "tbAddText", { 170, 50 }, { 170, 50 } },
                      { "tbAddLine", { 30, 180 }, { 280, 130 } }, { "tbPencil", { 10, 190 }, { 200, 100 } } };
            for (const auto &[tool, from, to] : drawn) {
                editor.choose(tool);
                editor.drag(from, to);
            }
            editor.choose("tbSelect");
            // A click where no item lies ends the selection. Its handles would otherwise be in the
            // grabbed image but not in the result.
            editor.drag({ 295, 5 }, { 295, 5 });
            QVERIFY(!editor.view->currentItem());
            QCOMPARE(editor.view->paintItems().size(), 6);
            // Picture pixel 0, 0 is at minus the scroll position in the view, and at 100% the
            // picture takes as many pixels there as it has.
            shown = editor.view->grab(QRect(-editor.view->scrollPosition(), QSize(300, 200))).toImage();
        };
        const QImage result = editor.edit(Bitmap::fromImage(quadrants(300, 200)), use, QDialogButtonBox::Ok).toImage();
        QCOMPARE(shown.size(), result.size());
        int different = 0;
        for (int y = 0; y < result.height(); ++y) {
            for (int x = 0; x < result.width(); ++x) {
                const QColor one = shown.pixelColor(x, y), other = result.pixelColor(x, y);
                // The comparison adds 1 for a pixel whose most different channel is off by more
                // than 4, so small differences of rounding don't count.
                different += qMax(qAbs(one.red() - other.red()),
                                 qMax(qAbs(one.green() - other.green()), qAbs(one.blue() - other.blue())))
                    > 4;
            }
        }
        QCOMPARE(different, 0);
    }

    void aTextThatNobodyHasTypedIsNotPainted()
    {
        const Bitmap picture = Bitmap::fromImage(quadrants(300, 200));
        for (const char *typed : { "", "Low tide" }) {
            Editor editor;
            const auto use = [&] {
                editor.choose("tbAddText");
                editor.drag({ 50, 50 }, { 50, 50 });
                editor.dialog.findChild<QPlainTextEdit *>("teText")->insertPlainText(typed);
            };
            const QImage result = editor.edit(picture, use, QDialogButtonBox::Ok).toImage();
            // With nothing typed the result must equal the picture, with "Low tide" it must not.
            QCOMPARE(result == picture.toImage(), !*typed);
        }
    }

    void theReturnKeyPutsAnItemInTheMiddle()
    {
        const Bitmap picture = Bitmap::fromImage(quadrants(300, 200));
        for (const char *tool : { "tbAddRectangle", "tbAddLine", "tbAddText", "tbAddCallout" }) {
            Editor editor;
            const auto use = [&] {
                editor.choose(tool);
                editor.dialog.findChild<QPlainTextEdit *>("teText")->setPlainText("Low tide");
                // Sent to the view, where Return places an item; the dialog must not take it as
                // its Ok button.
                QTest::keyClick(editor.view, Qt::Key_Return);
                QVERIFY(editor.dialog.isVisible());
                QCOMPARE(editor.view->paintItems().size(), 1);
                // An item placed without a drag needs a size of its own, or it would be counted
                // but not seen.
                QVERIFY(!editor.view->currentItem()->isEmpty());
            };
            const QImage result = editor.edit(picture, use, QDialogButtonBox::Ok).toImage();
            QVERIFY2(!result.isNull() && result != picture.toImage(), tool);
        }
    }

    void nothingDrawnIsNoChange()
    {
        Editor editor;
        const Bitmap picture = Bitmap::fromImage(quadrants(300, 200));
        // Choosing a tool isn't drawing, and a null bitmap is the editor's way to say that nothing
        // has changed.
        const auto use = [&] { editor.choose("tbAddText"); };
        QVERIFY(editor.edit(picture, use, QDialogButtonBox::Ok).isNull());
    }

    void coloursAreThoseOnTheScreenWhateverTheProfile()
    {
        const QByteArray profile = readFile(platform::adobeRgbCompatibleProfile());
        // The profile comes from the system, and without it there is nothing to compare.
        if (profile.isEmpty())
            QSKIP("no wide profile on this system");
        const Bitmap picture = withMetadata(Bitmap::fromImage(noise(64, 48)), profile);
        Editor editor;
        const auto use = [&] {
            editor.choose("tbAddRectangle");
            editor.dialog.findChild<QComboBox *>("cbFill")->setCurrentIndex(PaintFillObject::FillOnly);
            editor.drag({ 10, 10 }, { 30, 30 });
            // Set on the item itself, since the colour has to be known exactly. Full opacity keeps
            // the noise beneath from mixing with it.
            static_cast<PaintRectangle *>(editor.view->currentItem())->fillColor = QColor(200, 100, 50);
            static_cast<PaintRectangle *>(editor.view->currentItem())->opacity = 255;
        };
        const Bitmap result = editor.edit(picture, use, QDialogButtonBox::Ok);
        QVERIFY(holds(result, ZOV_BLOCK_ICC));
        // Compared without any conversion: pixels away from the item keep their very numbers, not
        // just their look.
        QVERIFY(result.toImage().copy(32, 0, 32, 48) == picture.toImage().copy(32, 0, 32, 48));
        // The numbers in the result belong to the wide profile, so they are brought to sRGB before
        // being compared with the chosen colour. The way there and back costs some rounding.
        const QColor shown = result.toSrgb().toImage().pixelColor(20, 20);
        QVERIFY2(qAbs(shown.red() - 200) < 4 && qAbs(shown.green() - 100) < 4 && qAbs(shown.blue() - 50) < 4,
            qPrintable(shown.name()));
    }

    void aDrawingIsNotLostWithoutAQuestion()
    {
        const Bitmap picture = Bitmap::fromImage(quadrants(64, 48));
        Editor empty;
        QVERIFY(empty
                    .edit(
                        picture, [] {}, QDialogButtonBox::Cancel)
                    .isNull());
        // With nothing drawn, Cancel closes the editor at once.
        QCOMPARE(empty.questions, 0);

        Editor drawn;
        const auto use = [&] {
            drawn.choose("tbAddLine");
            drawn.drag({ 5, 5 }, { 40, 30 });
        };
        // "No" leaves the editor open, and the second attempt is answered with "Yes".
        QVERIFY(drawn.edit(picture, use, QDialogButtonBox::Cancel, { QMessageBox::No, QMessageBox::Yes }).isNull());
        // One for each attempt: "No" and then "Yes".
        QCOMPARE(drawn.questions, 2);
        QVERIFY(drawn.view->hasItems());
    }

    void undoTakesBackWhatWasAddedAndDeleted()
    {
        Editor editor;
        PaintBitmapView *view = editor.view;
        const auto use = [&] {
            for (const char *tool : { "tbAddCallout", "tbAddRectangle" }) {
                editor.choose(tool);
                editor.drag({ 5, 5 }, { 5, 5 }); // a click draws nothing, and the tool stays
                QVERIFY(!view->hasItems() && !view->currentItem() && !view->undoStack.canUndo());
                QVERIFY(editor.dialog.findChild<QToolButton *>(tool)->isChecked());
            }
            editor.drag({ 5, 5 }, { 25, 25 });
            editor.drag({ 30, 5 }, { 50, 25 });
            // The tool stays chosen after the first rectangle, so the second drag draws again.
            QCOMPARE(view->paintItems().size(), 2);
            // Becomes null when the item is deleted, which later shows who still keeps it.
            const QPointer<PaintItem> second = view->currentItem();

            // On the item itself the tool moves instead of drawing.
            editor.drag({ 40, 15 }, { 45, 20 });
            // Drawn from 30, 5 and moved by 5, 5.
            QCOMPARE(static_cast<PaintRectangle *>(second.data())->rect.topLeft(), QPoint(35, 10));

            QTest::keyClick(view, Qt::Key_Right);
            QTest::keyClick(view, Qt::Key_Up);
            // Each arrow key moves the item by one pixel, here right and up.
            QCOMPARE(static_cast<PaintRectangle *>(second.data())->rect.topLeft(), QPoint(36, 9));

            // Each corner stays where it is seen, whichever way the item was drawn.
            editor.drag({ 30, 45 }, { 10, 30 });
            editor.drag({ 30, 45 }, { 28, 40 });
            // The second drag takes the corner where the first one began and moves it from 30, 45
            // to 28, 40. The opposite corner, where the first drag ended, must not move.
            QCOMPARE(static_cast<PaintRectangle *>(view->currentItem())->rect, QRect(QPoint(9, 29), QPoint(27, 39)));
            // Two steps, the moved corner and then the drawing of the third rectangle. The second
            // one becomes reachable again at the place it was moved to.
            view->undo();
            view->undo();
            editor.choose("tbSelect");
            editor.drag({ 45, 20 }, { 45, 20 });
            QCOMPARE(view->currentItem(), second.data());

            view->deleteCurrentItem();
            QCOMPARE(view->paintItems().size(), 1);
            view->undo();
            // The very same object comes back, not a copy, so pointers to it stay good across
            // deletion and undo.
            QCOMPARE(view->currentItem(), second.data());
            while (view->undoStack.canUndo())
                view->undo();
            QVERIFY(!view->hasItems());
            view->redo();
            // The first redo brings back the first rectangle only; the second one is still waiting
            // in the undo stack.
            QCOMPARE(view->paintItems().size(), 1);

            // What can't be redone any more is gone for good.
            editor.choose("tbAddEllipse");
            // A new step drops those that could be redone, and the second rectangle was kept by
            // them alone.
            editor.drag({ 30, 30 }, { 50, 45 });
            QVERIFY(!second);

            // During the drag, too, nothing is lost and nothing is left behind.
            editor.choose("tbAddLine");
            editor.mouse(QEvent::MouseButtonPress, { 2, 40 });
            editor.mouse(QEvent::MouseMove, { 20, 45 });
            view->undo();
            editor.mouse(QEvent::MouseButtonRelease, { 20, 45 });
            // The rectangle and the ellipse. Undo has taken back the unfinished line rather than
            // the ellipse, and the release must not add it again.
            QCOMPARE(view->paintItems().size(), 2);
            view->redo();
            // The line can still be redone although its drag was interrupted.
            QCOMPARE(view->paintItems().size(), 3);
        };
        editor.edit(Bitmap::fromImage(quadrants(64, 48)), use, QDialogButtonBox::Ok);
    }

    void undoTakesBackEachChange()
    {
        Editor editor;
        PaintBitmapView *view = editor.view;
        const auto spin = [&](const char *name) { return editor.dialog.findChild<QSpinBox *>(name); };
        const auto use = [&] {
            editor.choose("tbAddRectangle");
            editor.drag({ 5, 5 }, { 25, 25 });
            editor.drag({ 30, 5 }, { 50, 25 });
            auto *item = static_cast<PaintRectangle *>(view->currentItem());
            // Each entry must make one undo step and build on the one before, so their order
            // matters.
            const std::function<void()> changes[] = {
                [&] {
                    // Takes the rectangle from 30, 5 – 50, 25 to 35, 10 – 55, 30, which is why the
                    // next change finds its corner at 55, 30.
                    editor.drag({ 40, 15 }, { 45, 20 });
                }, // moves it
                [&] {
                    editor.drag({ 55, 30 }, { 60, 40 });
                }, // and its corner
                [&] { QTest::keyClick(view, Qt::Key_Left); },
                [&] { emit editor.dialog.findChild<Paint2ColorsButton *>()->colorChanged(Qt::red, Qt::green); },
                [&] { spin("sbThickness")->setValue(7); },
                [&] { editor.dialog.findChild<QComboBox *>("cbFill")->setCurrentIndex(PaintFillObject::ContourOnly); },
            };
            QList<PaintState> states = { PaintState(*item) };
            for (const auto &change : changes) {
                change();
                // A change without effect would make the comparison after its undo meaningless.
                QVERIFY(!(PaintState(*item) == states.last()));
                states << PaintState(*item);
            }
            // Six changes give seven states. The last one is the present, so the way back starts
            // at index 5 and ends with the state before the first change.
            for (int i = states.size() - 2; i >= 0; --i) {
                view->undo();
                QVERIFY2(PaintState(*item) == states[i], qPrintable(QString::number(i)));
            }
            // The control has to follow the item back, or the next step of the spin box would
            // start from a wrong number.
            QCOMPARE(spin("sbThickness")->value(), item->thickness);
            while (view->undoStack.canRedo())
                view->redo();
            QVERIFY(PaintState(*item) == states.last());

            // Also while the field has the keyboard.
            QVERIFY(QTest::qWaitForWindowActive(&editor.dialog, patienceMs));
            spin("sbThickness")->setFocus();
            QTest::keyClick(spin("sbThickness"), Qt::Key_Up);
            QCOMPARE(item->thickness, 8);
            // Sent to the window and not to the field, so that it goes the way of a real key. The
            // spin box must not keep the shortcut for its own text.
            QTest::keyClick(editor.dialog.windowHandle(), Qt::Key_Z, Qt::ControlModifier);
            QCOMPARE(item->thickness, 7);

            // In its place in the drawing, too.
            const QList<PaintItem *> order = view->paintItems();
            editor.choose("tbSelect");
            editor.drag({ 15, 15 }, { 15, 15 });
            QCOMPARE(view->currentItem(), order.first());
            view->deleteCurrentItem();
            view->undo();
            QCOMPARE(view->paintItems(), order);
        };
        editor.edit(Bitmap::fromImage(quadrants(64, 48)), use, QDialogButtonBox::Ok);
    }

    void aTypedTextIsOneStep()
    {
        Editor editor;
        const auto use = [&] {
            auto *field = editor.dialog.findChild<QPlainTextEdit *>("teText");
            // A new text item starts with what is in the field, so this one begins as "Tide".
            field->setPlainText("Tide");
            editor.choose("tbAddText");
            editor.drag({ 5, 20 }, { 5, 20 });
            const auto *text = qobject_cast<PaintText *>(editor.view->currentItem());
            const int steps = editor.view->undoStack.count();
            QTest::keyClicks(field, "Sea");
            QCOMPARE(text->text, QString("Sea"));
            // Three keys, one step. Typing replaces "Tide" as a whole, since the field's text is
            // selected once the item has been placed.
            QCOMPARE(editor.view->undoStack.count(), steps + 1);
            editor.view->undo();
            QCOMPARE(text->text, QString("Tide"));
            QCOMPARE(field->toPlainText(), QString("Tide"));

            // What the field takes back itself leaves nothing to undo.
            QTest::keyClicks(field, "Sea");
            // The field's own undo, not the view's. Back at "Tide", the step begun by the typing
            // has to leave the stack as well.
            while (field->document()->isUndoAvailable())
                field->undo();
            QCOMPARE(text->text, QString("Tide"));
            QCOMPARE(editor.view->undoStack.count(), steps);
        };
        editor.edit(Bitmap::fromImage(quadrants(64, 48)), use, QDialogButtonBox::Ok);
    }

    void whatIsDrawnFirstIsSeenOnALargePhoto()
    {
        const auto settings = AppSettings::instance()->openSettings();
        // Stored settings would hide the defaults that are tested first.
        settings->remove("Paint");
        // Answers the thickness the editor opens with, read before the chosen one is set. A chosen
        // value of 0 leaves the control alone.
        const auto thickness = [](int longerSide, int chosen) {
            Editor editor;
            int first = 0;
            const auto use = [&] {
                auto *spin = editor.dialog.findChild<QSpinBox *>("sbThickness");
                first = spin->value();
                if (chosen)
                    spin->setValue(chosen);
            };
            editor.edit(Bitmap::fromImage(quadrants(longerSide, 300)), use, QDialogButtonBox::Ok);
            return first;
        };
        QCOMPARE(thickness(400, 0), 2);
        // The editor before this one was closed with 2 in the control. Getting 10 here shows that
        // a default nobody has touched isn't stored as the user's size.
        QCOMPARE(thickness(6000, 0), 10);
        // Still 10, because the 4 is chosen only after the value has been read. It takes effect in
        // the next two calls, so the order of the calls matters.
        QCOMPARE(thickness(6000, 4), 10);
        // The user's own size holds everywhere.
        QCOMPARE(thickness(400, 0), 4);
        QCOMPARE(thickness(6000, 0), 4);
        // Leaves no chosen size behind for the tests that follow.
        settings->remove("Paint");
    }

    void thinLinesOfALargePhotoCanBeGrabbed()
    {
        Editor editor;
        const auto use = [&] {
            editor.choose("tbAddLine");
            // Drawn before the zoom changes, while picture and view pixels are still the same.
            editor.drag({ 0, 0 }, { 150, 100 });
            const PaintItem *line = editor.view->currentItem();
            editor.choose("tbSelect");
            for (const int zoom : { 10000, 1000 }) {
                editor.view->setZoom(zoom);
                // Beside the middle of the line, in what the screen shows of it.
                const QPoint middle = editor.view->mapFromImage({ 75, 50 }) + editor.view->scrollPosition();
                editor.drag(middle + QPoint(200, 0), middle + QPoint(200, 0));
                QVERIFY(!editor.view->currentItem());
                // Two pixels of the view must be near enough at both zooms, so the reach of a
                // click is counted on the screen and not in the picture.
                editor.drag(middle + QPoint(2, 0), middle + QPoint(2, 0));
                QCOMPARE(editor.view->currentItem(), line);
            }
        };
        editor.edit(Bitmap::fromImage(quadrants(3000, 2000)), use, QDialogButtonBox::Ok);
    }

    void controlsShowAndChangeTheSelectedItem()
    {
        Editor editor;
        const auto spin = [&](const char *name) { return editor.dialog.findChild<QSpinBox *>(name); };
        const auto use = [&] {
            editor.choose("tbPencil");
            spin("sbPOpacity")->setValue(50);
            // A press that quickly follows another arrives as a double click, and it has to begin
            // a stroke like any other.
            editor.mouse(QEvent::MouseButtonDblClick, { 5, 5 });
            editor.mouse(QEvent::MouseMove, { 25, 8 });
            editor.mouse(QEvent::MouseButtonRelease, { 25, 8 });
            auto *stroke = qobject_cast<PaintPencil *>(editor.view->currentItem());
            QVERIFY(stroke);
            // The control counts in percent, the item up to 255: half of 255 is 127.5, cut to 127.
            QCOMPARE(stroke->opacity, 127);
            spin("sbPThickness")->setValue(9);
            // The new stroke stays selected, so the control changes it and not just the next one.
            QCOMPARE(stroke->thickness, 9);

            editor.choose("tbAddText");
            editor.dialog.findChild<QPlainTextEdit *>("teText")->clear();
            editor.drag({ 5, 20 }, { 5, 20 });
            auto *text = qobject_cast<PaintText *>(editor.view->currentItem());
            QVERIFY(text);
            // Placing a text moves the keyboard to its field, so that the user can type at once.
            QCOMPARE(editor.dialog.focusWidget()->objectName(), QString("teText"));
            QTest::keyClicks(editor.dialog.focusWidget(), "dux"); // keys that choose tools elsewhere
            QCOMPARE(text->text, QString("dux"));

            editor.choose("tbSelect");
            // The stroke runs from 5, 5 to 25, 8 and is 9 thick, so this point lies on it.
            editor.drag({ 15, 7 }, { 15, 7 });
            QCOMPARE(editor.view->currentItem(), static_cast<PaintItem *>(stroke));
            // The way back from 127 has to round, 127 / 255 being 49.8%; cutting would show 49.
            QCOMPARE(spin("sbPOpacity")->value(), 50);
            QCOMPARE(spin("sbPThickness")->value(), 9);
        };
        editor.edit(Bitmap::fromImage(quadrants(64, 48)), use, QDialogButtonBox::Ok);
    }

    void insertedPicturesGetASuitableSizeAndPlace()
    {
        QTemporaryDir folder;
        // 300 × 200 keeps its size. The others shrink in proportion until the longer side is 200:
        // 1000 × 500 becomes 200 × 100, and 100 × 900 becomes 22 × 200, as 100 × 200 / 900 is
        // 22.2.
        const std::tuple<QSize, QSize> sizes[]
            = { { { 1000, 500 }, { 200, 100 } }, { { 300, 200 }, { 300, 200 } }, { { 100, 900 }, { 22, 200 } } };
        for (const auto &[size, inserted] : sizes) {
            const QString file = folder.filePath(QString::number(size.width()) + ".png");
            QVERIFY(quadrants(size.width(), size.height()).save(file));
            Editor editor;
            // The size gets a capture of its own, since in C++17 a lambda can't capture a
            // structured binding by name.
            const auto use = [&, inserted = inserted] {
                editor.view->setFit(MyBitmapView::FitAlways);
                QObject user;
                // Prepared before the tool is chosen, because that opens the file dialog and waits
                // for it.
                whenShown<QFileDialog>(&user, [&](QFileDialog *dialog) {
                    dialog->findChild<QLineEdit *>("fileNameEdit")->setText(file);
                    // accept() is protected in QFileDialog but public in its base class.
                    static_cast<QDialog *>(dialog)->accept();
                });
                editor.choose("tbAddImage");
                const auto *image = qobject_cast<PaintImage *>(editor.view->currentItem());
                QVERIFY(image);
                QCOMPARE(image->rect.size(), inserted);
                QVERIFY((image->rect.center() - QPoint(600, 400)).manhattanLength() <= 4);

                auto *position = editor.dialog.findChild<QComboBox *>("cbPosition");
                auto *margin = editor.dialog.findChild<QSpinBox *>("sbMarginX");
                const QPoint before = image->rect.topLeft();
                // Without a chosen position the picture stays where it is, whatever the margin.
                // Index 1 puts it into the upper right corner, moved by the margin: for a width of
                // 200 that is 1200 - 200 + 10 = 1010.
                for (const int index : { -1, 1 }) {
                    position->setCurrentIndex(index);
                    margin->setValue(10);
                    editor.dialog.findChild<QPushButton *>("pbSetPosition")->click();
                    QCOMPARE(image->rect.topLeft(), index < 0 ? before : QPoint(1210 - inserted.width(), 0));
                    // The margin is used up by each press of the button, so pressing it again
                    // wouldn't move the picture further.
                    QCOMPARE(margin->value(), 0);
                }
            };
            editor.edit(Bitmap::fromImage(quadrants(1200, 800)), use, QDialogButtonBox::Ok);
        }
    }

    void aPresetSetsTheToolUp()
    {
        Editor editor;
        const auto child = [&](const char *name) { return editor.dialog.findChild<QAbstractButton *>(name); };
        auto *thickness = editor.dialog.findChild<QSpinBox *>("sbThickness");
        auto *colors = editor.dialog.findChild<Paint2ColorsButton *>();
        const auto use = [&] {
            editor.choose("tbAddLine");
            thickness->setValue(9);
            colors->setColors(Qt::red, Qt::green);
            // The click on the button waits inside the question, so the answer is queued before it
            // and runs in the question's own event loop.
            QTimer::singleShot(0, &editor.dialog, [] {
                auto *question = qobject_cast<QDialog *>(QApplication::activeModalWidget());
                question->findChild<QComboBox *>()->setEditText("Thick & plain");
                question->findChild<QCheckBox *>()->setChecked(false); // without the colours
                question->accept();
            });
            child("pbAddPreset")->click();

            // Size, colour and tool are all changed, so that whatever is right afterwards must
            // come from the preset.
            thickness->setValue(1);
            colors->setColors(Qt::blue, Qt::green);
            editor.choose("tbSelect");
            // The menu blocks the click in the same way.
            QTimer::singleShot(0, &editor.dialog, [] {
                auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
                menu->setActiveAction(menu->actions().value(0));
                QTest::keyClick(menu, Qt::Key_Return);
            });
            child("tbPresets")->click();
            QVERIFY(child("tbAddLine")->isChecked());
            editor.drag({ 5, 5 }, { 40, 30 });
            const auto *line = qobject_cast<PaintLine *>(editor.view->currentItem());
            QVERIFY(line);
            QCOMPARE(line->thickness, 9);
            // The preset was saved without colours, so the blue chosen since then stays, while
            // thickness and tool come back.
            QCOMPARE(line->color, QColor(Qt::blue));
        };
        editor.edit(Bitmap::fromImage(quadrants(64, 48)), use, QDialogButtonBox::Ok);
    }

    void presetsAreRenamedReorderedAndDeleted()
    {
        const auto names = [] {
            QStringList names;
            for (const PaintPreset &preset : readPaintPresets())
                names << preset.name;
            return names;
        };
        QVERIFY(writePaintPresets({ { "a", "Line", {} }, { "b", "Text", {} }, { "c", "Line", {} } }));
        QObject user;
        whenShown<DlgPresetsManage>(&user, [](DlgPresetsManage *dialog) {
            // Runs even if a check below returns early; otherwise the dialog would stay open and
            // editPresets() never return.
            const auto closeIt = qScopeGuard([dialog] { dialog->reject(); }); // which keeps the changes
            auto *list = dialog->findChild<QListWidget *>();
            list->setCurrentRow(0);
            list->editItem(list->item(0));
            auto *edit = list->findChild<QLineEdit *>();
            QCOMPARE(edit->text(), QString("a")); // without the tool behind it
            QTest::keyClicks(edit, "Blue arrow");
            QTest::keyClick(edit, Qt::Key_Return);
            QCoreApplication::processEvents(); // the list takes the text over
            QCOMPARE(list->item(0)->text(), QString("Blue arrow [Line]"));
            // Up does nothing on the first row, and down gives b, Blue arrow, c. Row 2 is then c,
            // which is deleted.
            dialog->findChild<QToolButton *>("tbUp")->click(); // it is the first
            dialog->findChild<QToolButton *>("tbDown")->click();
            list->setCurrentRow(2);
            dialog->findChild<QToolButton *>("tbDelete")->click();
        });
        DlgPresetsManage(nullptr).editPresets();
        QCOMPARE(names(), (QStringList{ "b", "Blue arrow" }));
    }

    void theEyedropperTakesColoursFromThePicture()
    {
        Editor editor;
        auto *colors = editor.dialog.findChild<Paint2ColorsButton *>();
        const auto use = [&] {
            colors->setColors(Qt::black, Qt::white);
            editor.choose("tbPipette");
            editor.drag({ 10, 40 }, { 10, 40 });
            // The lower left quarter is blue.
            QCOMPARE(colors->first(), QColor(Qt::blue));
            // The picture ends at row 48, so there is no colour to take and the first one stays.
            editor.drag({ 10, 60 }, { 10, 60 }); // beside the picture
            QCOMPARE(colors->first(), QColor(Qt::blue));
            QCOMPARE(colors->second(), QColor(Qt::white));
            // Minus the scroll position is where picture pixel 0, 0 lies in the view. With Shift
            // its red goes to the second colour and leaves the first alone.
            QTest::mouseClick(editor.view, Qt::LeftButton, Qt::ShiftModifier, -editor.view->scrollPosition());
            QCOMPARE(colors->second(), QColor(Qt::red));
            QCOMPARE(colors->first(), QColor(Qt::blue));
            QVERIFY(!editor.view->hasItems());
        };
        editor.edit(Bitmap::fromImage(quadrants(64, 48)), use, QDialogButtonBox::Ok);
    }
};

TEST_CLASS(PaintEditorTest)
#include "painteditor_test.moc"
