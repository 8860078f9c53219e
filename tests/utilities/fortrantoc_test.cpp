#include "utilities/fortrantoc.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <cstdio>
#include <cstdlib>
#include <fstream>

namespace {

// As codes of the seventies look, with results worked out by hand.
constexpr char Source[] = R"(C     Sums and a range by steps
      PROGRAM DEMO
      IMPLICIT REAL*8 (A-H,O-Z)
      PARAMETER (N=5)
      DIMENSION E(0:N), W(2,3)
      SUM = 0.D0
      DO 10 I=1,N
        E(I) = I**2
   10 SUM = SUM + E(I)
      PRINT *, SUM
C     2 x 3 elements, the first index runs fastest
      DO 30 J=1,3
        DO 20 I=1,2
          W(I,J) = 10*I + J
   20   CONTINUE
   30 CONTINUE
      PRINT *, W(2,3), MOD(17,5), 7/2
      X = -2.**2 + ABS(-3.5E0)
      IF (X.LT.0. .AND. .NOT.(N.EQ.4)) X = HALF(X) -
     &    1.0
      CALL SWAP(X, SUM)
      WRITE(*,*) X, SUM
      IF (N-5) 40,50,60
   40 PRINT *, 'below'
   50 PRINT *, 'at zero'
      GOTO 70
   60 PRINT *, 'above'
   70 DO K=3,1,-1
        IF (K.EQ.2) THEN
          PRINT *, K
        ELSE IF (K.GT.5) THEN
          STOP
        ELSE
          PRINT *, K*K
        ENDIF
      ENDDO
      END

      REAL*8 FUNCTION HALF(X)
      REAL*8 X
      HALF = X/2
      RETURN
      END

      SUBROUTINE SWAP(A, B)
      DOUBLE PRECISION A, B, C
      C = A
      A = B
      B = C
      END
)";

TEST(FortranToC, TheTranslationGivesTheSameNumbers)
{
    if (std::system("cc --version >/dev/null 2>&1") != 0) GTEST_SKIP() << "there is no C compiler here";
    const TranslatedProgram program = FortranToC(Source);
    EXPECT_EQ(program.byHand, 0) << program.text;

    const QTemporaryDir folder;
    std::ofstream(folder.filePath("a.c").toStdString()) << program.text;
    const std::string command = "cd " + folder.path().toStdString() + " && cc -std=c99 a.c -o a -lm 2>&1 && ./a 2>&1";
    std::string output;
    if (FILE* pipe = popen(command.c_str(), "r")) {
        for (int c; (c = fgetc(pipe)) != EOF;) output += static_cast<char>(c);
        pclose(pipe);
    }
    // 1+4+9+16+25; w(2,3); 17 mod 5; -4 + 3.5 = -0.5, halved and less 1; swapped
    EXPECT_EQ(output, "55\n23 2 3\n55 -1.25\nat zero\n9\n2\n1\n") << program.text;
}

TEST(FortranToC, WhatItDoesNotKnowStaysForTheReader)
{
    const TranslatedProgram program = FortranToC("      SUBROUTINE S\n      COMMON /A/ X\n      READ(5,100) X\n"
                                                 "  100 FORMAT(F8.3)\n      X = X +* 2\n      END\n");
    EXPECT_EQ(program.byHand, 4);
    EXPECT_NE(program.text.find("/* by hand: READ(5,100) X */"), std::string::npos);
    EXPECT_NE(program.text.find("void s(void)"), std::string::npos);
}

}    // namespace
