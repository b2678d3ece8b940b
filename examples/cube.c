/* A cube as a camera sees it: all points of its edges in one call. */
#include <stdio.h>
#include <string.h>
#include <vmkm.h>

enum { columns = 60, rows = 24, steps = 40, edges = 12, count = edges * steps };

int main(void) {
    static float points[count][3], seen[count][3];
    for (int k = 0; k < count; ++k) {
        const int edge = k / steps, along = edge % 3;
        points[k][along] = 2.0f * (float)(k % steps) / (steps - 1) - 1;
        points[k][(along + 1) % 3] = edge / 3 % 2 ? 1 : -1;
        points[k][(along + 2) % 3] = edge / 6 ? 1 : -1;
    }

    const float eye[] = {2.2f, 2.4f, -4}, target[] = {0, 0, 0}, up[] = {0, 1, 0};
    float world[16], view[16], projection[16];
    vmkmRotationYawPitchRoll_m4_32f(world, 0.2f, 0, 0);
    vmkmLookAtLH_m4_32f(eye, target, up, view);
    vmkmPerspectiveFovLH_m4_32f(projection, 0.8f, 1.25f, 1, 10); /* letters are twice as high as wide */
    vmkmProject_m4v3a_32f(projection, view, world, points[0], sizeof points[0], columns, rows, 0, 1, seen[0], sizeof seen[0], count);

    char screen[rows][columns + 1];
    memset(screen, ' ', sizeof screen);
    for (int k = 0; k < count; ++k) {
        const int x = (int)seen[k][0], y = (int)seen[k][1];
        if (x >= 0 && x < columns && y >= 0 && y < rows) screen[y][x] = '*';
    }
    for (int y = 0; y < rows; ++y) {
        screen[y][columns] = 0;
        puts(screen[y]);
    }
    return 0;
}
