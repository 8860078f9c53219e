// The tests of windows need an application object, and numbers with a point in every country.

#include <gtest/gtest.h>

#include <QApplication>
#include <QLocale>
#include <clocale>
#include <malloc.h>

int main(int argc, char** argv)
{
    testing::InitGoogleTest(&argc, argv);
    if (GTEST_FLAG_GET(list_tests)) return RUN_ALL_TESTS();    // needs no windows
    mallopt(M_PERTURB, 0xA5);    // whoever uses a deleted window finds nothing there
    QApplication app(argc, argv);
    std::setlocale(LC_NUMERIC, "C");
    QLocale::setDefault(QLocale::c());
    return RUN_ALL_TESTS();
}
