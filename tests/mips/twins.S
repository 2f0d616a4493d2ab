/* What a real cartridge has in place of two stand-ins. Unlike them, it finds its room by the words that the game has stored. */
    .set noreorder
    .text

    .equ slot_buffer, 0x8015B250
    .equ scene_buffer, 0x8015B260
    .equ frame_commands, 0x801497F4
    .equ screen_list, 0x80149438
    .equ first_seen, 0x80900000  /* for the test: the first three, as the first call found them */

    .ent frame_dl_begin
frame_dl_begin:
    lw $t0, slot_buffer
    lw $t1, scene_buffer
    lw $t2, frame_commands
    sw $zero, 0($t1)
    sw $t1, screen_list
    li $t3, first_seen
    lw $t4, 0($t3)
    bnez $t4, 1f
    nop
    sw $t0, 0($t3)
    sw $t1, 4($t3)
    sw $t2, 8($t3)
1:  jr $ra
    nop
    .end frame_dl_begin

    .ent frame_dl_end
frame_dl_end:
    lw $t0, screen_list
    lw $v0, scene_buffer
    li $t1, 0xDF000000  /* ends the list */
    sw $t1, 0($t0)
    jr $ra
    sw $zero, 4($t0)
    .end frame_dl_end
