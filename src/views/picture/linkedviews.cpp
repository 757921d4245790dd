#include "views/picture/linkedviews.h"

#include "views/picture/mybitmapview.h"

#include <QScopedValueRollback>

#include <memory>

void linkViews(MyBitmapView *one, MyBitmapView *other)
{
    // While one follows, its own signals move nobody.
    const auto following = std::make_shared<bool>(false);
    const auto follow = [&](MyBitmapView *leader, MyBitmapView *follower) {
        const auto link = [=](void (MyBitmapView::*signal)(int), void (MyBitmapView::*slot)(int)) {
            QObject::connect(leader, signal, follower, [=](int value) {
                if (*following)
                    return;
                const QScopedValueRollback<bool> guard(*following, true);
                (follower->*slot)(value);
            });
        };
        link(&MyBitmapView::xPositionChanged, &MyBitmapView::setXPosition);
        link(&MyBitmapView::yPositionChanged, &MyBitmapView::setYPosition);
        link(&MyBitmapView::zoomChanged, &MyBitmapView::setZoom);
        link(&MyBitmapView::fitChanged, &MyBitmapView::setFit);
    };
    follow(one, other);
    follow(other, one);
}
