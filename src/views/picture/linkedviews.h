// Two views that show the same place of two pictures: what the user does to one, the other repeats.
#pragma once

class MyBitmapView;

void linkViews(MyBitmapView *one, MyBitmapView *other);
