// The base of the viewer's in-place tools (crop, text, watermark, spotlight): a tool bar that the
// window puts above the image. A tool closes itself with deleteLater(). The window opens one only
// over a full image, and deletes it before the view and the undo stack. GUI thread.
#pragma once

#include <QWidget>

#include <functional>

class BitmapProcessBase;
class BitmapUndoStack;
class MyBitmapView;
class MyView;
class QPushButton;
class QSpinBox;
class QToolButton;

class ViewAction : public QWidget {
    Q_OBJECT

public:
    ViewAction(MyView *host, BitmapUndoStack *undoStack, QWidget *parent = nullptr);
    ~ViewAction() override;

    // The crop command was given while the tool is open.
    virtual void apply() {}
    // The window is about to show another image: take back what is only a preview.
    virtual void cancel() {}
    // What the user has typed or drawn would be an edit.
    virtual bool hasResult() const { return false; }
    // The image is about to be saved. A tool whose preview looks like the result applies it.
    virtual void settle() { cancel(); }

protected:
    // The view's interaction flags for as long as the tool is open. Smoothing stays as the user set it.
    void setViewMode(int flags);
    // Makes the operation one undo step and closes the tool.
    void finish(BitmapProcessBase &process);

    // In a narrow window the controls wrap, so that Apply and Cancel stay in reach.
    void addWidget(QWidget *widget);
    void addSeparator();
    QToolButton *addToolButton(const QString &icon, const QString &name);
    void addLabel(const QString &text);
    QSpinBox *addSpinBox(int minimum, int maximum, int value);
    QPushButton *addButton(const QString &text, const std::function<void()> &onClicked);

    MyView *const host;
    MyBitmapView *const view;
    BitmapUndoStack *const undoStack;

private:
    const int savedFlags;
    QWidget *group = nullptr; // the controls since the last separator, which wrap as one
};
