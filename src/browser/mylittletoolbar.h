// The bar above the thumbnails: path, favourites, quick search, the buttons of the list, its rating
// filter and the size slider. It takes one, two or three rows, as its width allows. The window
// connects its widgets.
#pragma once

#include <QWidget>

class MainMenu;
class QBoxLayout;
class QComboBox;
class QSlider;
class QToolButton;
class RatingWidget;
class ToolbarSearch;

class MyLittleToolBar : public QWidget {
    Q_OBJECT

public:
    MyLittleToolBar(MainMenu *commands, QWidget *parent);

    void applyToolbarFlags();
    // The slider sets the thumbnails' size, or else their number in a row. Emits nothing.
    void setSliderMode(bool sizeMode);
    void clearRatingFilter();

    QComboBox *pathCombo = nullptr;
    RatingWidget *ratingWidget = nullptr;
    ToolbarSearch *quickSearch = nullptr;
    QSlider *thumbSlider = nullptr;
    QAction *addFavoriteAction = nullptr;

signals:
    void sliderModeChanged(bool sizeMode);
    void ratingChanged(int op, int rating);
    void favoriteChosen(const QString &path);
    void heightChanged();

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    QToolButton *commandButton(const char *name);
    void createPathBar();
    void createFavoritesButton();
    void createRatingFilter();
    void createSlider();
    QBoxLayout *createButtons();
    void buildLayout();
    void arrangeRows();
    void setRatingOperator(int op);
    void onRatingFlag();

    MainMenu *const commands;
    QBoxLayout *rows = nullptr;
    QBoxLayout *secondRow = nullptr;
    QToolButton *favoritesButton = nullptr;
    QToolButton *sliderModeButton = nullptr;
    QToolButton *ratingOperatorButton = nullptr;
    QVector<QPair<int, QWidget *>> optionalParts; // with their bit of "toolbarFlags"
    bool sliderSizeMode = true;
    int ratingOperator = 1; // 1 at least, -1 at most, 0 exactly
};
